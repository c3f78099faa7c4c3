package com.example;

import android.graphics.Color;
import android.os.Build;
import android.os.Bundle;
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
        if (Build.VERSION.SDK_INT < 35) return;
        getWindow().getDecorView().setBackgroundColor(Color.parseColor("#131731"));
        int covered = Type.systemBars() | Type.displayCutout() | Type.ime();
        ViewCompat.setOnApplyWindowInsetsListener(findViewById(android.R.id.content), (view, insets) -> {
            Insets room = insets.getInsets(covered);
            view.setPadding(room.left, room.top, room.right, room.bottom);
            // Else the page would leave the same room once more.
            return new WindowInsetsCompat.Builder(insets).setInsets(covered, Insets.NONE).build();
        });
    }
}
