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
  const Engine::Field& field =
      *Engine::ClassOf<Gameplay::BubbleComponents::BubbleComponentWheelData>().FindField("r");
  field.type->take(field.at(wheel), Engine::Json(clockwise));
  return wheel;
}

TEST(LevelEditor, ComparesAndCopiesSettingsByTheirFieldsAndGivesEachAColour) {
  Engine::TestWorld world;
  const auto anticlockwise = WheelSettings(/*clockwise=*/false),
             clockwise = WheelSettings(/*clockwise=*/true), changed = WheelSettings(/*clockwise=*/false);
  const Engine::Asset<BubbleComponentData> spawner =
      new Gameplay::BubbleComponents::BubbleComponentSpawnerData;
  EXPECT_TRUE(CheckEquality(*anticlockwise, changed.Get()));
  EXPECT_FALSE(CheckEquality(*spawner, anticlockwise.Get()));
  EXPECT_FALSE(CheckEquality(*anticlockwise, nullptr));
  SetSettings(*changed, clockwise.Get());
  SetSettings(*changed, spawner.Get());  // of another class, so this copies nothing
  EXPECT_FALSE(CheckEquality(*anticlockwise, changed.Get()));

  // Settings with equal fields have the same colour. Unknown ones are blue.
  auto& editor = Engine::World::Current().Make("Editor").Add<LevelEditorInformation>();
  editor.serializationObject = new LevelEditorSerializationObject;
  editor.serializationObject->bubbleComponentDataDictionary = {{anticlockwise, {}}, {clockwise, {}}};
  // `changed` has the fields of `clockwise` now, the second of the known settings.
  const Engine::Colour mark = editor.GetColor({changed});
  ASSERT_EQ(editor.serializationObject->selectionColor.size(), 2u + 2u) << "two are for new settings";
  EXPECT_EQ(mark, editor.serializationObject->selectionColor[1]);
  EXPECT_EQ(editor.GetColor({spawner}), Engine::Colour::Hex(0x0000ff));
}

TEST(LevelEditor, ARangeContainsBothItsFirstAndItsLastType) {
  const BubbleType first = BubbleType::EtherealRandom, third{static_cast<int>(first) + 2};
  EXPECT_EQ((EnumRangeBubbleType{first, third}.GetRange().size()), 3u);
  EXPECT_EQ((EnumRangeBubbleType{third, first}.GetRange()), std::vector{third})
      << "a range that ends before it begins must contain only its first type";
}

}  // namespace
}  // namespace QIV::LevelEditorNew
