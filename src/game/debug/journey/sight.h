// What the journey robot sees of the game. Nothing here changes it.
#pragma once
#include <string>

#include "game/ui/ui_container.h"

namespace QIV::Gameplay {
class GameplayService;
}

namespace QIV::Debug::Sight {

/// The game root is there and the loading bar has gone.
bool GameIsLoaded();
/// The loading screen or the spinner blocks taps.
bool IsCovered();
/// The current account; empty while the game changes it.
std::string AccountId();
/// The game is online, and has loaded the player's data from the backend.
bool IsLoggedIn();
/// Returns the top screen, or null unless it is open and neither curtain nor spinner covers it.
Vexo::UIContainer* OpenTopScreen();
/// Null between levels.
Gameplay::GameplayService* Level();

// Whether these dialogs are open:
/// Opened by the back key on a main screen.
bool AsksWhetherToQuit();
/// Warns that a login leads to another account's game, or a new one.
bool AsksWhetherToStartOver();
/// Opened by a tap on a locked pet. Its button starts the next level, which may skip tutorial steps.
bool OffersLevelForAPet();

/// The name of what fills the player's view, fit for a file: "SettingsUI". Empty while screens change.
std::string NameOfView();
/// For the report of a fault: open screens, what pauses the input, the action queue, what a finger reaches.
std::string Describe();

}  // namespace QIV::Debug::Sight
