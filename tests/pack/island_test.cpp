// One small island through the whole packer, with the game's own templates.
#include "engine/assets/packed_mesh.h"
#include "packer_fixture.h"

namespace {

const std::string smallKit = R"(colours
  grass body=#62bb84
  lamplight body=#ffcf5e glow=1
ChestBody
  box c=grass
ChestLid
  box c=grass
Pole high=1 paint=grass
  old worn
  new
    box c=paint at=0,0,1 r=$high
    light
Unused
  box c=grass
)";

const std::string smallIsland = R"(island id=3 pets=3
sky top=#222c60 horizon=#eda49a
paints #e25674 #6f74d8 #ffc04a
ground
  clay c=grass cell=.5
    disc at=0,1,0 r=4,1 round=.3
chest at=2,2
threats at=-2,2
  berth at=0,3.5
pet at=0,1
pet at=1,0
major "Pole" at=0,-2 rarity=Rare paint=1
  board en="Raise it, please." de="Stell ihn auf."
  says by=Purl en="Up!" de="Oben!"
  Pole paint=tint high=.5
  pet at=1,-2
minor "Other" at=2,0
  board en="More" de="Mehr"
  Pole
life
  move at=0,5,0 bob=0,1,0
    box c=grass r=.4
)";

class IslandPacker : public Packer {
 protected:
  IslandPacker() {
    for (const auto& file : std::filesystem::directory_iterator("content/game/islands"))
      if (file.path().extension() == ".tree")
        files["game/islands/" + file.path().filename().string()] = Pack::ReadFile(file.path());
    Write(files);
  }
  /// Writes the file with one change.
  void Change(const std::string& name, const std::string& from, const std::string& to) {
    std::string text = files.at(name);
    ASSERT_NE(text.find(from), text.npos) << from;
    Write({{name, text.replace(text.find(from), from.size(), to)}});
  }
  std::string Text(const std::string& bundle, const std::string& path) const {
    const auto file = Open("android/" + bundle);
    const auto* entry = file->Find(path, Engine::AssetKind::Text);
    return entry ? std::string(entry->Text()) : "";
  }
  /// Returns how many parts of bundles the packer has made and stored so far.
  std::ptrdiff_t CountProducts() const {
    return std::distance(std::filesystem::directory_iterator(options.work + "/parts"), {});
  }

  Files files{
      {"bundles.tree", "isle version=1\n"},
      {"game/things.kit", smallKit},
      {"game/backend/catalog.tree", "chest TreasureChest3 gives=[CO:500]\n"},
      {"game/islands/postcards/Small.svg",
       R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 8 8"><rect width="8" height="8"/></svg>)"},
      {"isle/Small.island", smallIsland}};
};

// The island has id=3, which is part of the keys of its texts.
TEST_F(IslandPacker, MakesAllFilesOfAnIslandFromItsDescription) {
  ASSERT_EQ(Pack(), "");
  const struct {
    const char* described;                 // what the island's description says
    const char *bundle, *path, *expected;  // what the packed file must contain for it
  } texts[] = {
      {"pet at=0,1\npet at=1,0\n", "game", "islands/Small", "InitialSpawnPoints=2"},
      // The first major upgrade, which comes with a pet and is built in the second colour.
      {"  pet at=1,-2\n", "game", "islands/Small", "Id=major1 UnlockSpawnPoints=1 "},
      {"paint=1", "game", "islands/Small", "Id=major1 UnlockSpawnPoints=1 DefaultColorIndex=1"},
      {"rarity=Rare", "game", "islands/rarities", R"({"Id":"major1","Rarity":2})"},
      {R"(board en="Raise it, please." de="Stell ihn auf.")", "game", "Localization/islands/Small",
       R"(OrderBoard/Description_3_major1,"Raise it, please.","Stell ihn auf.")"},
      {R"(says by=Purl en="Up!")", "game", "Localization/islands/Small",
       "FTUEStep/ContextualIslandUnlock_3_major1"},
      // Purl is the character with the number 9.
      {"by=Purl", "game", "islands/talking_heads", R"("IslandUpgradeId":"major1","TalkingHeadCharacter":9)"},
      // at= is x,z. pos= is x,y,z with z reversed, and the ground is at y=2.
      {"major \"Pole\" at=0,-2", "isle", "Small/major1", "from=islands/TintedUpgrade pos=0,2,2 "},
      // The pet is at 1,-2, and its upgrade at 0,-2. Its place is relative to the upgrade.
      {"  pet at=1,-2\n", "isle", "Small/major1", "new Place1 from=islands/SpawnPoint pos=1,0,0 "},
      // A minor upgrade depends on the major before it.
      {"minor \"Other\"", "game", "islands/Small", "Id=minor1 DependsOn=major1"},
      // A box that moves above the island must not hide it from the camera.
      {"box c=grass r=.4", "isle", "Small/Life1", "+GivesWayToCamera radius=0.4"},
  };
  for (const auto& text : texts) {
    ASSERT_NE(smallIsland.find(text.described), smallIsland.npos) << text.described;
    EXPECT_NE(Text(text.bundle, text.path).find(text.expected), std::string::npos)
        << text.expected << " is missing in\n"
        << Text(text.bundle, text.path);
  }
}

// An upgrade has two looks: "new" when the player has built it, and before that "old". Here "old worn" has no
// parts of its own. So it is the new look in worn colours, and without its light.
TEST_F(IslandPacker, MakesAModelOfEachLookOfAnUpgrade) {
  const std::string pole = R"(
  old worn
  new
    box c=paint at=0,0,1 r=$high
    light
)";
  ASSERT_NE(smallKit.find(pole), smallKit.npos) << "the upgrade must be described like this";
  constexpr float boxPosition = 1, boxRadius = 0.5f;  // the island sets high=.5
  ASSERT_EQ(Pack(), "");
  const auto bundle = Open("android/isle");
  const auto mesh = [&](const char* path) {
    return Engine::PackedMesh::Read(bundle->Find(path, Engine::AssetKind::Mesh)->data);
  };
  const Engine::PackedMesh built = mesh("Small/major1/new"), worn = mesh("Small/major1/old");
  EXPECT_NEAR(built.least.z, -(boxPosition + boxRadius), 1e-3) << "meshes must have z reversed";
  EXPECT_NEAR(built.greatest.z, -(boxPosition - boxRadius), 1e-3);
  EXPECT_EQ(built.palette[0].tinted, Engine::PackedTone::Tinted::Surface) << "players can paint the new look";
  EXPECT_EQ(worn.palette[0].tinted, Engine::PackedTone::Tinted::No);
  const std::string upgrade = Text("isle", "Small/major1");
  EXPECT_NE(upgrade.find("+Lamp"), upgrade.npos) << "`light` must become a Lamp";
  EXPECT_EQ(upgrade.find("+Lamp"), upgrade.rfind("+Lamp")) << "only the new look must have a light";
}

// The island describes its upgrade minor1 in English ("More") and German ("Mehr").
TEST_F(IslandPacker, FillsInEnglishForLanguagesThatTheIslandLacks) {
  Write({{"game/Localization/terms.csv", "Key,English,French,German\nMisc/Ok,Fine,Bien,Gut\n"}});
  ASSERT_EQ(Pack(), "");
  const std::string terms = Text("game", "Localization/islands/Small");
  EXPECT_TRUE(terms.starts_with("Key,English,French,German\n"));
  EXPECT_NE(terms.find(R"(Description_3_minor1,"More","More","Mehr")"), terms.npos)
      << "the French text must be the English one: " << terms;
}

TEST_F(IslandPacker, AnUpgradeMayChooseItsPictureItsTemplateAndWhetherItDependsOnAnother) {
  Write({{"game/islands/Pond.tree", "Pond from=islands/Upgrade\n"}});
  const std::string upgrade = "minor \"Other\" at=2,0";
  Change("isle/Small.island", upgrade + '\n',
         upgrade + " after=none from=islands/Pond\n  icon sprite=islands/postcards/Small\n");
  ASSERT_EQ(Pack(), "");
  EXPECT_TRUE(Text("isle", "Small/minor1").starts_with("minor1 from=islands/Pond pos="));
  const std::string upgrades = Text("game", "islands/Small");
  EXPECT_NE(upgrades.find("Id=minor1 Sprite=islands/postcards/Small"), upgrades.npos) << upgrades;
  EXPECT_EQ(upgrades.find("DependsOn="), upgrades.npos) << "after=none must replace the major before it";
}

TEST_F(IslandPacker, RefusesACameraThatLeavesBeforeTheUpgradeIsBuilt) {
  const auto packWithCamera = [this](const std::string& leaveAfterSeconds) {
    Write({{"game/islands/Pond.tree",
            "Pond from=islands/Upgrade\n  Target +CameraTarget autoLeaveAfterSeconds=" + leaveAfterSeconds +
                '\n'}});
    return Pack();
  };
  Change("isle/Small.island", "at=2,0\n", "at=2,0 from=islands/Pond\n");
  EXPECT_EQ(packWithCamera("4"), "");
  const std::string mistakes = packWithCamera("1");
  EXPECT_NE(mistakes.find("Pond.tree:1: autoLeaveAfterSeconds must be longer"), mistakes.npos) << mistakes;
}

// Here the part "Hat" is empty. The model Fine is like Plain, but has a TopHat in its place. It leaves the
// radius of this hat empty, so the box has its usual one, 0.5.
TEST_F(IslandPacker, AModelMayBeLikeAnotherWithSomePartsReplaced) {
  files["game/toys/shared.models"] = "Hat\nTopHat\n  box c=grass at=0,3,0 r=$radius\n";
  files["game/toys/Dolls.models"] =
      "model Plain from=toys/Base\n  look Body\n    box c=grass r=.5\n    Hat\n"
      "model Fine like=Plain Hat=TopHat radius=[]\n";
  Write(files);
  ASSERT_EQ(Pack(), "");
  EXPECT_TRUE(Text("game", "toys/Dolls/Fine").starts_with("Fine from=toys/Base\n  Body +SkinnedRenderer"))
      << "Fine must have the template and the look of Plain";
  // The box of the body ends at 0.5, and the one of the top hat at 3.5.
  for (const auto& [mesh, top] : {std::pair{"toys/Dolls/Plain/Body", 0.5f}, {"toys/Dolls/Fine/Body", 3.5f}}) {
    const auto bundle = Open("android/game");
    EXPECT_NEAR(Engine::PackedMesh::Read(bundle->Find(mesh, Engine::AssetKind::Mesh)->data).greatest.y, top,
                1e-3);
  }

  Change("game/toys/Dolls.models", "like=Plain", "like=Plane");
  EXPECT_NE(Pack().find("Dolls.models:5: unknown model \"Plane\""), std::string::npos);
}

TEST_F(IslandPacker, RemakesOnlyTheModelsThatUseAChangedPart) {
  ASSERT_EQ(Pack(), "");
  const auto countRemadeAfter = [&](const std::string& name, const std::string& from, const std::string& to) {
    const auto before = CountProducts();
    Change(name, from, to);
    EXPECT_EQ(Pack(), "");
    Write(files);
    return CountProducts() - before;
  };
  // The kit has the parts "Unused" and "Pole". Both upgrades of the island are models of the Pole, whose box
  // is at=0,0,1. Each changed bundle also gets a new compressed copy, so the counts are compared with each
  // other.
  const auto unused =
      countRemadeAfter("game/things.kit", "Unused\n  box c=grass", "Unused\n  sphere c=grass");
  const auto pole = countRemadeAfter("game/things.kit", "at=0,0,1", "at=0,0,2");
  EXPECT_GE(pole, unused + 2) << "the models of both upgrades must be made again";
  EXPECT_LE(unused, 1) << "no model uses this part, so only a compressed copy may be new";
}

TEST_F(IslandPacker, RefusesMistakesWithFileAndLine) {
  // Each case replaces a text in one file of a sound island. The line numbers are those of the island's file:
  // 1 island, 3 paints, 5 clay, 6 disc, 8 threats, 9 berth, 12 major "Pole", 13 board, 14 says, 15 Pole, 16
  // pet, 17 minor "Other", 18 board (with the German text "Mehr"), 19 Pole. The thing "Pole" has an old look
  // and a new one with a light, and the thing "Unused" has only one look.
  const std::string island = "isle/Small.island";
  const struct {
    std::string file, from, to, mistake;
  } cases[] = {
      {island, "pets=3", "pets=4", "Small.island:1: pets=4, but there are 3 places"},
      {island, "  board en=\"More\" de=\"Mehr\"\n", "", "Small.island:17: missing text for the order board"},
      {island, " de=\"Oben!\"", "", "Small.island:14: missing English or German text"},
      {island, "by=Purl", "by=Snuffer",
       "Small.island:14: unknown value \"Snuffer\", expected one of: Bollard"},
      {island, "paint=tint", "paint=grass", "Small.island:12: paint= needs a part in the colour tint"},
      {island, "pet at=1,-2", "pet at=9,-2", "Small.island:16: there is no ground at 9,-2"},
      {island, "Mehr\"\n  Pole", "Mehr\"\n  Unused", "Small.island:17: the upgrade has no neglected look"},
      {island, "Mehr\"\n  Pole", "Mehr\"\n  Poll", "Small.island:19: unknown thing \"Poll\""},
      {island, "  berth at=0,3.5\n", "", "Small.island:8: expected exactly one \"berth at="},
      {island, "threats at=-2,2", "threats at=1,1",
       "Small.island:17: too close to the place of a threat: threats at=1,1"},
      {island, "3.5\n", "3.5\n  spot at=2.4,.5\n",
       "Small.island:18: too close to the place of a threat: spot at=2.4,.5"},
      {island, "Mehr\"\n", "Mehr\"\n  icon with=[major2]\n", "Small.island:19: unknown major \"major2\""},
      {island, "Mehr\"\n", "Mehr\"\n  icon sprite=Small\n", "Small.island:19: missing picture: game/Small"},
      {island, "at=2,0", "at=2,0 after=major2", "Small.island:17: after=major2 must name an earlier major"},
      {island, "at=2,0", "at=2,0 from=islands/Chest",
       "Small.island:17: from=islands/Chest must be a template"},
      {island, " #6f74d8 #ffc04a", "", "Small.island:12: no colour for paint=1 in the line \"paints\""},
      {island, "cell=.5", "cel=.5", "Small.island:5: unknown keyword \"cel\" for clay"},
      {island, "r=4,1", "r=4,x", "Small.island:6: r: expected numbers, got \"4,x\""},
      {"game/things.kit", "    light\n", "    Pole\n", "contains itself"},
      {"game/backend/catalog.tree", "chest", "# chest",
       "Small.island:1: missing contents of the chest in game/backend/catalog.tree: chest TreasureChest3"},
      {"game/islands/ChestMachine.tree", "  trigger Opened\n", "",
       "ChestMachine.tree:1: missing trigger Opened"},
  };
  for (const auto& c : cases) {
    Change(c.file, c.from, c.to);
    const std::string mistakes = Pack();
    EXPECT_NE(mistakes.find(c.mistake), mistakes.npos) << c.mistake << " is missing among\n" << mistakes;
    Write(files);
  }
}

TEST_F(IslandPacker, ChecksSpawnPointsAndTurnsTheirCameras) {
  const auto packWithSpawnPoint = [&](const std::string& leaveAfterSeconds, const std::string& clipEvent) {
    Write({{"game/islands/SpawnPoint.tree",
            "SpawnPoint +PetSpawnPoint +CameraTarget autoLeaveAfterSeconds=" + leaveAfterSeconds + '\n'},
           {"game/islands/SpawnPointMachine.tree",
            "+Machine\n  trigger spawn_pet\n  clip Spawn length=2\n" + clipEvent}});
    return Pack();
  };
  EXPECT_NE(packWithSpawnPoint("3", "").find("SpawnPointMachine.tree:3: missing event SpawnPet"),
            std::string::npos);
  // The camera must stay until the pet has come: longer than the clip Spawn, which takes 2 s.
  EXPECT_NE(packWithSpawnPoint("2", "    event 1 SpawnPet\n").find("must be longer than the clip"),
            std::string::npos);

  // A spawn point that the camera sees from an angle of 30 degrees. The packed island has z reversed, so
  // angles change their sign.
  Change("isle/Small.island", "pet at=0,1", "pet at=0,1 view=30");
  ASSERT_EQ(packWithSpawnPoint("3", "    event 1 SpawnPet\n"), "");
  EXPECT_NE(Text("isle", "Small/Places").find("+CameraTarget yAngle=-30"), std::string::npos);
}

}  // namespace
