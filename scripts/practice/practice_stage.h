// What a practice finds in the park when it comes, made and kept by the stadium root.
#pragma once

class Batting;
class Catching;
class ControlPreferences;
class DemoProfile;
class PerformanceProfile;
class Pitching;
class Player;
struct PlayMemory;

struct PracticeStage {
    Player& walker;                            // the user's fielder
    Batting& batting;
    Pitching& pitching;
    Catching& catching;
    const DemoProfile& profile;
    const ControlPreferences& preferences;
    PerformanceProfile& quality;               // which practice screens can change
    PlayMemory& memory;
};
