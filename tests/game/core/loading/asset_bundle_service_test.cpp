/*
 * Checks how the asset bundle service starts, fails, recovers, and opens and closes single bundles
 * on request. The fixture writes two small bundles and a JSON list with their hashes into a
 * package folder on disk, and the tests then damage, delete or restore these files. A test starts
 * a service in the test world, steps the world until the start has ended, and reads the service's
 * state, error text and crash reports. Load requests are answered through listeners, which gather
 * the answers as text in one string.
 */
#include "game/core/loading/asset_bundle_service.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "engine/app/test_world.h"
#include "engine/assets/bundle.h"
#include "engine/system/crypto.h"
#include "engine/system/files.h"
#include "engine/system/settings.h"
#include "engine/text/terms.h"
#include "game/core/app.h"
#include "game/core/build_info.h"
#include "platform/crash_reports_for_tests.h"

namespace com::kvib::lib::assetbundle {
namespace {

using States = Vexo::LoadingScreenProgressPart::ProgressStates;

// Joins the answers to load requests in the order they come, with a space after each. A null
// bundle counts as "nothing".
struct BundleRequester : Engine::Tracked {
  void Arrive(Engine::Bundle* bundle) { answers += bundle ? bundle->Name() + ' ' : "nothing "; }
  void Fail(webrequest::WebRequestErrorEnum, const std::string&) { answers += "failed "; }
  // Empties the string as well, so the next check sees just the answers that came after this one.
  std::string TakeAnswers() { return std::exchange(answers, ""); }
  std::string answers;
};

class AssetBundles : public testing::Test {
 protected:
  // The order counts: the folder must exist before the bundles are written, and the bundles before
  // the list, because WriteList reads them back for their hashes. The app is placed last, when the
  // package is complete.
  AssetBundles() {
    Engine::Log::Quiet(true);
    Engine::Terms::Import(
        "Key,English\nError/GameFilesMissing,no way\nError/InternalServerError,broken\n"
        "Error/NotEnoughFreeDiskSpace,full\n");
    std::filesystem::create_directories(folder);
    Engine::Files::SetPackage(Engine::Files::DataFolder() + "/package");
    MakeBundle("island_zen");
    MakeBundle("commons_leveldata");
    WriteList();
    world.Place("Game").Add<Vexo::App>();
    world.Step();
  }
  // Differs from 0, which the service returns for a name that isn't in the list.
  static constexpr int bundleVersion = 7;
  void MakeBundle(const std::string& name) {
    const std::string text = name + "\n";
    Engine::BundleWriter writer;
    writer.Add(name, name + ".tree", Engine::AssetKind::Text,
               std::as_bytes(std::span(text.data(), text.size())));
    ASSERT_TRUE(writer.Write(folder + name));
  }
  // The size is claimed, not measured, so a test can pretend that the bundles are huge.
  void WriteList(std::int64_t kilobytes = 1) {
    vo::AssetBundleListVO list;
    for (const char* name : {"island_zen", "commons_leveldata"}) {
      auto& entry = list.AssetBundlesList.emplace_back();
      entry.BundleName = name;
      entry.BundleHash = Engine::Crypto::Hex(Engine::Crypto::Sha256(*Engine::Files::Read(folder + name)));
      // A SHA-256 hash has 64 hex digits, and the list holds the first 32.
      entry.BundleHash.resize(32);
      entry.BundleSizeInKB = kilobytes;
      entry.BundleVersion = bundleVersion;
    }
    Engine::Files::Write(listFile, Engine::ToJsonText(list));
  }
  // Gives up without a failure after 2000 steps, so callers must check the state themselves. A
  // failed ASSERT ends just this helper, not the test.
  void Wait(AssetBundleService& service) {
    for (int i = 0; i < 2000 && service.ProgressState() == States::Progressing; ++i) {
      world.Step(0.1);
      ASSERT_EQ(service.Progress() == 1, service.ProgressState() == States::Done);
    }
  }
  AssetBundleService& StartAndWait() {
    auto& service = *world.Place("Bundles +AssetBundleService").Get<AssetBundleService>();
    service.StartProgression();
    Wait(service);
    return service;
  }
  void SimulateLaterRun() {
    Engine::Settings::SetInt("currentVersion", gen::buildsystem::BuildInfo::VersionRawNumber);
  }

  Engine::TestWorld world;
  // Declared in this order because listFile is built from folder.
  const std::string folder = Engine::Files::DataFolder() + "/package/android/",
                    listFile = folder + "assetbundleversions.json";
  CrashReportsForTests reports;
  BundleRequester requester;
};

TEST_F(AssetBundles, ALaterStartOpensOnlyTheSharedBundles) {
  SimulateLaterRun();  // not the first run after an installation
  AssetBundleService& first = StartAndWait();
  EXPECT_EQ(first.ProgressState(), States::Done);
  EXPECT_EQ(first.Progress(), 1);
  EXPECT_TRUE(first.IsAssetBundleLoaded(first.GetAssetBundleVersionVoForBundleName("commons_leveldata")));
  EXPECT_FALSE(first.IsAssetBundleLoaded(first.GetAssetBundleVersionVoForBundleName("island_zen")));
  EXPECT_EQ(first.GetAssetBundleVersion("commons_leveldata"), bundleVersion);
  EXPECT_EQ(first.GetAssetBundleVersion("island_nowhere"), 0);
  // If the second start read this file again, it couldn't end in Done.
  Engine::Files::Delete(folder + "island_zen");
  EXPECT_EQ(StartAndWait().ProgressState(), States::Done)
      << "an island that was checked before must not be read again at the start";
  EXPECT_TRUE(reports.Take().empty());
}

TEST_F(AssetBundles, AMissingOrBrokenFileIsReportedAndCanBeRetried) {
  const struct {
    const char* name;
    std::function<void()> harm, mend;
    const char* errorTerm;  // what the requester sees
    const char* report;     // how the crash report begins
  } cases[] = {
      {"no list", [&] { Engine::Files::Delete(listFile); }, [&] { WriteList(); }, "Error/GameFilesMissing",
       "Streaming Asset Bundle Version Download error"},
      {"broken list", [&] { Engine::Files::Write(listFile, "{\"AssetBundlesList\":["); },
       [&] { WriteList(); }, "Error/InternalServerError",
       "StreamingAassets Asset Bundle Version JSON file is broken"},
      {"empty list", [&] { Engine::Files::Write(listFile, "{}"); }, [&] { WriteList(); },
       "Error/InternalServerError", "StreamingAassets Asset Bundle Version JSON file is broken"},
      {"broken bundle", [&] { Engine::Files::Write(folder + "island_zen", "rubbish"); },
       [&] { MakeBundle("island_zen"); }, "Error/GameFilesMissing", "WebRequestError"},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(c.name);
    c.harm();
    AssetBundleService& service = StartAndWait();
    EXPECT_EQ(service.ProgressState(), States::Error);
    EXPECT_EQ(service.ProgressErrorText(), Engine::Terms::Get(c.errorTerm));
    // One report per case also means that the retry at the end of the previous case sent none.
    const auto sent = reports.Take();
    ASSERT_EQ(sent.size(), 1u);
    EXPECT_TRUE(sent[0].starts_with(c.report)) << sent[0];
    c.mend();
    // The same service must get out of its error state, without a new one being placed.
    service.RestartProgression();
    Wait(service);
    EXPECT_EQ(service.ProgressState(), States::Done);
  }
}

TEST_F(AssetBundles, ASizeThatDoesNotFitOnTheDiskIsAnError) {
  // 2^50 KB are 2^60 bytes, far more than a disk holds. Even the sum for both bundles, 2^61, still
  // fits into 64 signed bits.
  WriteList(/*kilobytes=*/std::int64_t{1} << 50);
  EXPECT_EQ(StartAndWait().ProgressErrorText(), Engine::Terms::Get("Error/NotEnoughFreeDiskSpace"));
}

TEST_F(AssetBundles, AnIslandsBundleIsOpenedOnRequestAndClosedAgain) {
  AssetBundleService& service = StartAndWait();
  // The listeners report the bundle's name, "nothing" if there is no bundle, or "failed".
  const auto load = [&](const char* name, bool withError = false) {
    service.LoadAssetBundle(
        name, Engine::Listen<&BundleRequester::Arrive>(&requester),
        withError ? AssetBundleService::Failure(Engine::Listen<&BundleRequester::Fail>(&requester))
                  : AssetBundleService::Failure());
  };
  // An unknown name is answered within the call, before the world takes a step.
  load("island_nowhere");
  EXPECT_EQ(requester.TakeAnswers(), "nothing ");
  // A listed bundle that isn't open yet is answered later, once the world has run.
  load("island_zen");
  EXPECT_EQ(requester.TakeAnswers(), "");
  world.Play(0.1);
  EXPECT_EQ(requester.TakeAnswers(), "island_zen ");
  load("island_zen");
  EXPECT_EQ(requester.TakeAnswers(), "island_zen ") << "a bundle that is open must be reported at once";
  const auto open = Engine::Assets::Bundles().size();
  // One call closes the bundle although it was requested twice: requests aren't counted.
  service.UnloadAssetBundleAssets("island_zen");
  service.UnloadAssetBundleAssets("island_zen");  // a second call does nothing
  EXPECT_EQ(Engine::Assets::Bundles().size(), open - 1);

  // Deleted only after the bundle was closed, as an open one would be reported at once.
  Engine::Files::Delete(folder + "island_zen");
  load("island_zen");
  // With a failure listener, the requester hears "failed" and gets no null bundle in addition.
  load("island_zen", /*withError=*/true);
  world.Play(0.1);
  EXPECT_EQ(requester.TakeAnswers(), "nothing failed ")
      << "requests for a missing bundle must be answered, too";
  EXPECT_THROW(service.LoadAssetBundle("island_zen", {}), std::logic_error)
      << "a request needs a listener that gets the bundle";
}

}  // namespace
}  // namespace com::kvib::lib::assetbundle
