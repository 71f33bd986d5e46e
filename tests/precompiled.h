// What nearly every test includes; only clang precompiles it.
#pragma once
#include <gtest/gtest.h>

#include "engine/precompiled.h"
