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
/// A curtain or the spinner keeps fingers off.
bool IsCovered();
/// Of the player whom the game holds; empty while it changes him.
std::string AccountId();
/// The game has heard from the backend in this start, and still can.
bool IsLoggedIn();
/// The top screen, when it is open and neither curtain nor spinner covers it.
Vexo::UIContainer* StandingScreen();
/// None between levels.
Gameplay::GameplayService* Level();

// These dialogs are open:
/// The back key's on a main screen.
bool AsksWhetherToQuit();
/// A new account for another person's login.
bool AsksWhetherToStartOver();
/// A locked pet's: it leads to the next level, past the tutorial's arrows.
bool OffersLevelForAPet();

/// What fills the player's view, as a file name may say it: "SettingsUI". Empty while screens change.
std::string NameOfView();
/// For the report of a fault: open screens, what pauses the input, the action queue, what a finger reaches.
std::string Describe();

}  // namespace QIV::Debug::Sight
