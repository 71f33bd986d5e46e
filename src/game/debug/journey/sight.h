// What the journey robot sees of the game. No function here changes the game.
#pragma once
#include <string>

#include "game/ui/ui_container.h"

namespace QIV::Gameplay {
class GameplayService;
}

namespace QIV::Debug::Sight {

/// Whether the game has started and the loading bar has gone.
bool GameIsLoaded();
/// Whether the loading screen or the spinner blocks taps.
bool IsCovered();
/// The current account; empty while the game changes it.
std::string AccountId();
/// Whether the game is online, and has loaded the player's data from the backend.
bool IsLoggedIn();
/// Returns the top screen. Returns null if that screen isn't open yet, or if the loading screen or the
/// spinner covers it.
Vexo::UIContainer* TopScreen();
/// Null between levels.
Gameplay::GameplayService* Level();

/// Whether the dialog for leaving the game is open. The back key opens it on a main screen.
bool IsQuitDialogOpen();
/// Whether a dialog warns that the login opens the game of another account, or a new game.
bool IsAccountChangeDialogOpen();
/// Whether the dialog for a locked pet is open. Its button starts the next level, even if that skips tutorial
/// steps.
bool IsLockedPetDialogOpen();

/// Returns the name of what the player sees: a window, a screen such as "SettingsUI", or a tutorial's step on
/// the screen, such as "StepPetFeedingTap". Also used as a file name. Empty while screens change.
std::string NameOfView();
/// Describes the state of the game, such as the open screens and the action queue, for the report of a fault.
std::string Describe();

}  // namespace QIV::Debug::Sight
