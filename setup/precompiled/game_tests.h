#pragma once
#define GTEST_HAS_PTHREAD 1  // as CMake's target for it says
#include <gmock/gmock.h>

#include "game.h"
#include "game/account_game.h"
