package com.example;

import android.graphics.Color;
import android.os.Build;
import android.os.Bundle;
import android.view.ViewGroup.MarginLayoutParams;
import androidx.core.graphics.Insets;
import androidx.core.view.ViewCompat;
import androidx.core.view.WindowInsetsCompat;
import androidx.core.view.WindowInsetsCompat.Type;
import com.getcapacitor.BridgeActivity;

public class MainActivity extends BridgeActivity {

    /** From Android 15 on, the page would lie below the system's bars and the keyboard. */
    @Override
    protected void onCreate(Bundle savedInstanceState) {
        super.onCreate(savedInstanceState);
        // A phone without a web view says so in place of the page.
        if (Build.VERSION.SDK_INT < 35 || getBridge() == null) return;
        getWindow().getDecorView().setBackgroundColor(Color.parseColor("#131731"));
        ViewCompat.setOnApplyWindowInsetsListener(getBridge().getWebView(), (page, insets) -> {
            Insets room = insets.getInsets(Type.systemBars() | Type.displayCutout() | Type.ime());
            MarginLayoutParams layout = (MarginLayoutParams) page.getLayoutParams();
            layout.setMargins(room.left, room.top, room.right, room.bottom);
            page.setLayoutParams(layout);
            // Else the page would leave the same room once more.
            return WindowInsetsCompat.CONSUMED;
        });
    }
}
