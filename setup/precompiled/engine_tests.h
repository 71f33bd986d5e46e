#pragma once
#define GTEST_HAS_PTHREAD 1  // as its CMake target defines it
#include <gmock/gmock.h>

#include "engine.h"
