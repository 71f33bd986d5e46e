#include <gtest/gtest.h>

#include <nlohmann/json.hpp>

#include "engine/app/test_world.h"
#include "game/gameplay/bubbles/components/spawner.h"
#include "game/gameplay/bubbles/components/wheel.h"
#include "level_editor/information.h"

namespace QIV::LevelEditorNew {
namespace {

Engine::Asset<BubbleComponentData> WheelSetting(bool clockwise) {
  auto* wheel = new Gameplay::BubbleComponents::BubbleComponentWheelData;
  const Engine::Field& field =
      *Engine::ClassOf<Gameplay::BubbleComponents::BubbleComponentWheelData>().FindField("r");
  field.type->take(field.at(wheel), Engine::Json(clockwise));
  return wheel;
}

TEST(LevelEditor, ComparesCopiesAndMarksSettingsByTheirFields) {
  Engine::TestWorld world;
  const auto left = WheelSetting(false), right = WheelSetting(true), changed = WheelSetting(false);
  const Engine::Asset<BubbleComponentData> spawner =
      new Gameplay::BubbleComponents::BubbleComponentSpawnerData;
  EXPECT_TRUE(CheckEquality(*left, changed.Get()));
  EXPECT_FALSE(CheckEquality(*spawner, left.Get()));
  EXPECT_FALSE(CheckEquality(*left, nullptr));
  SetSettings(*changed, right.Get());
  SetSettings(*changed, spawner.Get());
  EXPECT_FALSE(CheckEquality(*left, changed.Get()));

  auto& editor = Engine::World::Current().Make("Editor").Add<LevelEditorInformation>();
  editor.serializationObject = new LevelEditorSerializationObject;
  editor.serializationObject->bubbleComponentDataDictionary = {{left, {}}, {right, {}}};
  const Engine::Colour mark = editor.GetColor({changed});
  ASSERT_EQ(editor.serializationObject->selectionColor.size(), 4u);
  EXPECT_EQ(mark, editor.serializationObject->selectionColor[1]);
  EXPECT_EQ(editor.GetColor({spawner}), Engine::Colour::Hex(0x0000ff));
}

TEST(LevelEditor, ARangeRunsFromItsFirstTypeToItsLast) {
  const BubbleType first = BubbleType::EtherealRandom, third{static_cast<int>(first) + 2};
  EXPECT_EQ((EnumRangeBubbleType{first, third}.GetRange().size()), 3u);
  EXPECT_EQ((EnumRangeBubbleType{third, first}.GetRange()), std::vector{third});
}

}  // namespace
}  // namespace QIV::LevelEditorNew
