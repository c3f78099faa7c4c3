import type { Routes } from '../frame/stage'
import { EditionConfig } from '../model/edition'
import { HomeActivity } from '../screens/home/home-activity'
import { text } from '../texts'

/** Every place, the name that analytics counts it under, and the screen that it opens. */
export const routes: Routes = {
  home: {
    track: 'Home',
    title: () => EditionConfig.appName,
    load: async () => HomeActivity,
  },
  category: {
    track: 'Category',
    title: () => text('content'),
    load: async () => (await import('../screens/category/category-activity')).CategoryActivity,
  },
  aboutTopic: {
    track: 'AboutTopicPlace',
    title: () => text('detail'),
    load: async () => (await import('../screens/topic/topic-activity')).TopicActivity,
  },
  theory: {
    track: 'Theory',
    title: () => text('theory'),
    load: async () => (await import('../screens/theory/theory-activity')).TheoryActivity,
  },
  import: {
    track: 'Import',
    title: () => text('importLabel'),
    load: async () => (await import('../screens/import/import-activity')).ImportActivity,
  },
  topicPicker: {
    track: 'TopicPickerPlace',
    title: () => text('topicPicker'),
    load: async () => (await import('../screens/picker/picker-activity')).TopicPickerActivity,
  },
  game: {
    track: place => (place.mode === 'study' ? 'Study' : 'Practice'),
    title: () => text('practice'),
    load: async () => (await import('../screens/game/game-activity')).GameActivity,
  },
  endGame: {
    track: 'GamePlace',
    title: () => text('practiceResult'),
    load: async () => (await import('../screens/result/result-activity')).ResultActivity,
  },
  calendar: {
    track: 'Calendar',
    title: () => text('reviewCalendar'),
    load: async () => (await import('../screens/calendar/calendar-activity')).CalendarActivity,
  },
  calendarSetting: {
    track: 'CalendarSetting',
    title: () => text('calendarSetting'),
    load: async () => (await import('../screens/calendar/intervals-activity')).IntervalsActivity,
  },
  statistics: {
    track: 'Statistics',
    title: () => text('statistics'),
    load: async () =>
      (await import('../screens/statistics/statistics-activity')).StatisticsActivity,
  },
  setting: {
    track: 'Note',
    title: () => text('setting'),
    load: async () => (await import('../screens/settings/settings-activity')).SettingsActivity,
  },
  about: {
    track: 'About',
    title: () => text('aboutTitle'),
    load: async () => (await import('../screens/about/about-activity')).AboutActivity,
  },
  login: { track: 'Login', title: () => text('login') },
  profile: {
    track: 'Profile',
    title: () => text('profile'),
    load: async () => (await import('../screens/people/profile-activity')).ProfileActivity,
  },
  friend: {
    track: 'FriendActivity',
    title: () => text('friendActivities'),
    load: async () => (await import('../screens/people/friends-activity')).FriendsActivity,
  },
  addFriends: {
    track: place => (place.previous ? 'AddFriends' : ''),
    title: () => text('addFriends'),
    load: async () => (await import('../screens/people/add-friends-activity')).AddFriendsActivity,
  },
  post: {
    track: 'Profile',
    title: () => text('post'),
    load: async () => (await import('../screens/talk/posts-activity')).PostsActivity,
  },
  postItem: {
    track: 'Profile',
    title: () => text('post'),
    load: async () => (await import('../screens/talk/post-activity')).PostActivity,
  },
  challenge: {
    track: 'ChallengeList',
    title: () => text('challenge'),
    load: async () => (await import('../screens/challenge/challenge-activity')).ChallengeActivity,
  },
  newChallenge: {
    track: 'NewChallenge',
    title: () => text('createNewChallenge'),
    load: async () =>
      (await import('../screens/challenge/new-challenge-activity')).NewChallengeActivity,
  },
  challengeGame: {
    track: 'Challenge',
    title: () => text('challenge'),
    load: async () => (await import('../screens/challenge/duel-activity')).DuelActivity,
  },
  homePage: {
    track: 'home-page',
    title: () => text('classes'),
    load: async () => (await import('../screens/classes/classes-activity')).ClassesActivity,
  },
  course: {
    track: 'course',
    title: () => text('content'),
    load: async () => (await import('../screens/classes/course-activity')).CourseActivity,
  },
  lesson: {
    track: 'lesson',
    title: () => text('lesson'),
    load: async () => (await import('../screens/classes/lesson-activity')).LessonActivity,
  },
  news: {
    track: 'news',
    title: () => text('news'),
    load: async () => (await import('../screens/classes/news-activity')).NewsActivity,
  },
  listNews: {
    track: 'news',
    title: () => text('news'),
    load: async () => (await import('../screens/classes/news-list-activity')).NewsListActivity,
  },
  tutorial: {
    track: 'tutorial',
    title: () => text('tutorial'),
    load: async () => (await import('../screens/tutorial/tutorial-activity')).TutorialActivity,
  },
}
