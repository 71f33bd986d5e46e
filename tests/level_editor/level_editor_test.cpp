/*
 * Checks how the level editor compares, copies and colours the settings of bubble components, and
 * how it expands a range of bubble types. Two helpers make the settings: wheels that differ in one
 * flag, and a spawner as the other class. Each call makes a new object, so settings can only be
 * found equal by their contents. The tests that use settings create a TestWorld first.
 */
#include <gtest/gtest.h>

#include <nlohmann/json.hpp>

#include "engine/app/test_world.h"
#include "game/gameplay/bubbles/components/spawner.h"
#include "game/gameplay/bubbles/components/wheel.h"
#include "level_editor/information.h"

namespace QIV::LevelEditorNew {
namespace {

Engine::Asset<BubbleComponentData> WheelSettings(bool clockwise) {
  auto* wheel = new Gameplay::BubbleComponents::BubbleComponentWheelData;
  // Sets the field through its description instead of a member. FindField's result is dereferenced
  // unchecked, so a field must be registered under this name.
  const Engine::Field& field =
      *Engine::ClassOf<Gameplay::BubbleComponents::BubbleComponentWheelData>().FindField("r");
  field.type->readJson(field.at(wheel), Engine::Json(clockwise));
  return wheel;
}
Engine::Asset<BubbleComponentData> SpawnerSettings() {
  return new Gameplay::BubbleComponents::BubbleComponentSpawnerData;
}

TEST(LevelEditor, SettingsAreEqualIfTheyHaveTheSameClassAndTheSameFields) {
  Engine::TestWorld world;
  const auto anticlockwise = WheelSettings(/*clockwise=*/false);
  EXPECT_TRUE(CheckEquality(*anticlockwise, WheelSettings(/*clockwise=*/false).Get()));
  EXPECT_FALSE(CheckEquality(*anticlockwise, WheelSettings(/*clockwise=*/true).Get()));
  EXPECT_FALSE(CheckEquality(*SpawnerSettings(), anticlockwise.Get()));
  EXPECT_FALSE(CheckEquality(*anticlockwise, nullptr));
}

TEST(LevelEditor, SettingsAreOnlyCopiedFromTheSameClass) {
  Engine::TestWorld world;
  // The two must differ at first, or the comparison after copying would prove nothing.
  const auto clockwise = WheelSettings(/*clockwise=*/true), target = WheelSettings(/*clockwise=*/false);
  SetSettings(*target, clockwise.Get());
  EXPECT_TRUE(CheckEquality(*target, clockwise.Get()));
  // The target still holds the clockwise settings from the step before, and has to keep them.
  SetSettings(*target, SpawnerSettings().Get());
  EXPECT_TRUE(CheckEquality(*target, clockwise.Get()))
      << "a spawner's settings must not be copied to a wheel";
}

TEST(LevelEditor, EqualSettingsHaveTheSameColour) {
  Engine::TestWorld world;
  auto& editor = Engine::World::Current().Make("Editor").Add<LevelEditorInformation>();
  editor.serializationObject = new LevelEditorSerializationObject;
  // The order matters: the position of an entry decides which colour it gets.
  editor.serializationObject->bubbleComponentDataDictionary = {{WheelSettings(/*clockwise=*/false), {}},
                                                               {WheelSettings(/*clockwise=*/true), {}}};

  // Asks with a new object that equals the second key, so the lookup has to go by contents.
  const Engine::Colour colourOfClockwiseWheels = editor.GetColor({WheelSettings(/*clockwise=*/true)});
  const std::vector<Engine::Colour>& colours = editor.serializationObject->selectionColor;
  EXPECT_EQ(colourOfClockwiseWheels, colours.at(1))
      << "the second settings in the dictionary must have the second colour";
  // Two entries and two spare colours make four.
  EXPECT_EQ(colours.size(), 2u + 2u) << "two more colours must be kept for new settings";
  EXPECT_EQ(editor.GetColor({SpawnerSettings()}), Engine::Colour::Hex(0x0000ff))
      << "settings that are not in the dictionary must be blue";
}

TEST(LevelEditor, ARangeContainsBothItsFirstAndItsLastType) {
  // Two steps after the first type, so the range holds three: first, first + 1 and first + 2.
  const BubbleType first = BubbleType::EtherealRandom, third{static_cast<int>(first) + 2};
  EXPECT_EQ((EnumRangeBubbleType{first, third}.GetRange().size()), 3u);
  EXPECT_EQ((EnumRangeBubbleType{third, first}.GetRange()), std::vector{third})
      << "a range that ends before it begins must contain only its first type";
}

}  // namespace
}  // namespace QIV::LevelEditorNew
