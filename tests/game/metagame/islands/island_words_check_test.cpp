/*
 * Runs the content check over an in-memory table of tutorial terms and compares everything it
 * reports with one expected message.
 */
#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/assets/bundle.h"
#include "engine/scene/content_check.h"

namespace {

TEST(IslandWordsCheck, ReportsATermWhoseTutorialStepDoesNotExist) {
  Engine::TestWorld world;
  // The rows differ only in the step's number: major99 must be reported, and major12 must pass in
  // silence.
  Engine::Bundle& bundle = Engine::Assets::AddText({{"Localization/islands/Cove.csv",
                                                     "Key,English\n"
                                                     "FTUEStep/ContextualIslandUnlock_8_major12,Tea!\n"
                                                     "FTUEStep/ContextualIslandUnlock_8_major99,More!\n"}});

  std::string reported;
  // Reports are joined without a separator, so a second one would fail the comparison too.
  Engine::ContentCheck::Run(bundle, [&](const std::string& mistake) { reported += mistake; });

  // The check always names line 1: the packer makes such tables from other files, whose lines are unknown.
  EXPECT_EQ(reported,
            "Localization/islands/Cove.csv:1: the term FTUEStep/ContextualIslandUnlock_8_major99 has no step "
            "of that name in src/game/core/ids/ftue_step.h");
}

}  // namespace
