/*
 * Maps the name of each place to its screen: `load` resolves to the activity class, and `track`
 * gives the name for analytics, either fixed or worked out from the place. Except for the home
 * screen, each class is imported inside `load`, so its code is fetched only when that screen is
 * first loaded. The keys are what places are called in the app; the tracked names often differ
 * from them and some are shared, so neither can be derived from the other.
 */
import type { Routes } from '../frame/stage'
import { HomeActivity } from '../screens/home/home-activity'

/** All screens with their names in the analytics. */
export const routes: Routes = {
  home: {
    track: 'Home',
    // Imported at the top, so it is there without a further download. The function is async only
    // to return a promise like the others.
    load: async () => HomeActivity,
  },
  folder: {
    track: 'Category',
    // Later calls get the same module again without another download. If the import fails, the
    // promise rejects.
    load: async () => (await import('../screens/folder/folder-activity')).FolderActivity,
  },
  topic: {
    track: 'AboutTopicPlace',
    load: async () => (await import('../screens/topic/topic-activity')).TopicActivity,
  },
  theory: {
    track: 'Theory',
    load: async () => (await import('../screens/theory/theory-activity')).TheoryActivity,
  },
  import: {
    track: 'Import',
    load: async () => (await import('../screens/import/import-activity')).ImportActivity,
  },
  topicPicker: {
    track: 'TopicPickerPlace',
    load: async () =>
      (await import('../screens/topic-picker/topic-picker-activity')).TopicPickerActivity,
  },
  game: {
    // Any mode other than `study` counts as practice, also a missing one.
    track: place => (place.mode === 'study' ? 'Study' : 'Practice'),
    load: async () => (await import('../screens/game/game-activity')).GameActivity,
  },
  result: {
    track: 'GamePlace',
    // Not the game itself, which is tracked as `Study` or `Practice`.
    load: async () => (await import('../screens/result/result-activity')).ResultActivity,
  },
  calendar: {
    track: 'Calendar',
    load: async () => (await import('../screens/calendar/calendar-activity')).CalendarActivity,
  },
  intervals: {
    track: 'CalendarSetting',
    load: async () => (await import('../screens/calendar/intervals-activity')).IntervalsActivity,
  },
  statistics: {
    track: 'Statistics',
    load: async () =>
      (await import('../screens/statistics/statistics-activity')).StatisticsActivity,
  },
  settings: {
    track: 'Note',
    // Tracked as `Note`, so a search for the key finds nothing in the analytics.
    load: async () => (await import('../screens/settings/settings-activity')).SettingsActivity,
  },
  about: {
    track: 'About',
    load: async () => (await import('../screens/about/about-activity')).AboutActivity,
  },
  profile: {
    track: 'Profile',
    load: async () => (await import('../screens/people/profile-activity')).ProfileActivity,
  },
  friends: {
    track: 'FriendActivity',
    load: async () => (await import('../screens/people/friends-activity')).FriendsActivity,
  },
  addFriends: {
    // Without a previous place, the name is empty.
    track: place => (place.previous ? 'AddFriends' : ''),
    load: async () => (await import('../screens/people/add-friends-activity')).AddFriendsActivity,
  },
  posts: {
    track: 'Profile',
    // Shared with `profile` and `post`, so the name alone doesn't tell these three apart.
    load: async () => (await import('../screens/talk/posts-activity')).PostsActivity,
  },
  post: {
    track: 'Profile',
    load: async () => (await import('../screens/talk/post-activity')).PostActivity,
  },
  challenge: {
    track: 'ChallengeList',
    load: async () => (await import('../screens/challenge/challenge-activity')).ChallengeActivity,
  },
  newChallenge: {
    track: 'NewChallenge',
    load: async () =>
      (await import('../screens/challenge/new-challenge-activity')).NewChallengeActivity,
  },
  challengeGame: {
    track: 'Challenge',
    // Another module than that of `game`, although both files are called `game-activity`.
    load: async () => (await import('../screens/challenge/game-activity')).ChallengeGameActivity,
  },
  classes: {
    track: 'home-page',
    load: async () => (await import('../screens/classes/classes-activity')).ClassesActivity,
  },
  course: {
    track: 'course',
    load: async () => (await import('../screens/classes/course-activity')).CourseActivity,
  },
  lesson: {
    track: 'lesson',
    load: async () => (await import('../screens/classes/lesson-activity')).LessonActivity,
  },
  news: {
    track: 'news',
    load: async () => (await import('../screens/classes/news-activity')).NewsActivity,
  },
  newsList: {
    track: 'news',
    // Has the same name as a single `news` place.
    load: async () => (await import('../screens/classes/news-list-activity')).NewsListActivity,
  },
  tutorial: {
    track: 'tutorial',
    load: async () => (await import('../screens/tutorial/tutorial-activity')).TutorialActivity,
  },
}
