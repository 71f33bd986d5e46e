// Bundles beside the game's own: opened by address, checked once, closed after their last user.
#include "engine/assets/bundle_cache.h"

#include <gtest/gtest.h>

#include "engine/assets/bundle.h"
#include "engine/system/crypto.h"
#include "engine/system/files.h"

namespace Engine {
namespace {

struct Palm : Resource {
  static void Describe(Description<Palm>& d) { d.Base<Resource>().Fields<&Palm::height>(); }
  int height = 0;
};
ENGINE_REGISTER(Palm);

/// A bundle with the asset Palm, and much sand, so that checking its hash takes a few frames.
class IslandBundle : public testing::Test {
 protected:
  void SetUp() override {
    const std::string text = "+Palm height=" + std::to_string(palmHeight) + "\n", sand(5'000'000, 's');
    BundleWriter writer;
    writer.Add("Palm", "Palm.tree", AssetKind::Text, std::as_bytes(std::span(text.data(), text.size())));
    writer.Add("Sand", "", AssetKind::Sound, std::as_bytes(std::span(sand.data(), sand.size())));
    ASSERT_TRUE(writer.Write(file));
    // The hash of a bundle is the first 32 hex digits of the SHA-256 of its file, taken here from
    // what was really written.
    hash = Crypto::Hex(Crypto::Sha256(*Files::Read(file))).substr(0, 32);
  }
  // Plays the frames of a game by calling BundleCache::Step() until the opening is done. The limit
  // of 1000 keeps an opening that never ends from hanging the test. The parameter hash hides the
  // member, so that tests can pass a wrong one.
  BundleOpening Open(const std::string& address, const std::string& hash) {
    const BundleOpening opening = Bundle::Open(address, hash);
    EXPECT_FALSE(opening.Done()) << "Open must not finish inside the call";
    for (int frames = 0; !opening.Done() && frames < 1000; ++frames) BundleCache::Step();
    return opening;
  }
  static constexpr int palmHeight = 7;
  const std::string file = Files::DataFolder() + "/island";
  std::string hash;
};

TEST_F(IslandBundle, IsCheckedOnceAndStaysInMemoryWhileItsAssetsAreInUse) {
  // Must come before the first Open(), whose steps count as frames.
  EXPECT_FALSE(BundleCache::Ready()) << "bundles may be loaded from the second frame on";
  EXPECT_FALSE(BundleCache::Holds(file, hash));
  Bundle* bundle = Open("file://" + file, hash).Get();
  ASSERT_TRUE(bundle);
  EXPECT_EQ(bundle->Name(), "island");
  EXPECT_TRUE(BundleCache::Holds(file, hash));

  // The hash is remembered, so that the next start needn't check the file again.
  for (int frames = 0; frames < 60; ++frames) BundleCache::Step();
  EXPECT_TRUE(Files::Read(Files::DataFolder() + "/known_bundles.txt").value_or("").starts_with(hash));

  Asset<Palm> palm = Load<Palm>("Palm");
  ASSERT_TRUE(palm);
  bundle->Close();
  EXPECT_FALSE(Load<Palm>("Palm"));
  EXPECT_EQ(palm->height, palmHeight) << "an asset in use must outlive the closing of its bundle";
  // The pointer may still be compared: palm keeps the closed bundle in memory, so opening it again
  // must find the same object rather than make a second one.
  EXPECT_EQ(Open("file://" + file, hash).Get(), bundle);
  EXPECT_EQ(Load<Palm>("Palm"), palm) << "reopening must return the asset that is still in use";
  // A weak pointer watches the bundle without keeping it alive. After Close(), palm is its last
  // user, so clearing palm must free the bundle.
  const std::weak_ptr<Bundle> watched = bundle->weak_from_this();
  bundle->Close();
  palm = nullptr;
  EXPECT_TRUE(watched.expired()) << "a closed bundle must be freed with its last asset";
}

TEST_F(IslandBundle, IsNotOpenedTwiceWhenItWasOpenBeforeItsHashWasKnown) {
  // Added directly, without a hash, so the first Open() has to check the file although the bundle
  // is open already. The right hash must then lead to this same object, and so must the repeated
  // call.
  Bundle& early = Assets::Add(std::make_shared<Bundle>("island", BundleFile::Open(file), "file://" + file));
  EXPECT_FALSE(Open("file://" + file, std::string(32, '0')).Get())
      << "a wrong hash must be refused although the bundle is open";
  EXPECT_EQ(Open("file://" + file, hash).Get(), &early);
  EXPECT_EQ(Open("file://" + file, hash).Get(), &early);
  EXPECT_EQ(Assets::Bundles().size(), 1u);
}

TEST_F(IslandBundle, IsRefusedIfItsHashOrAddressIsWrong) {
  const std::string wrongHash(32, '0');
  EXPECT_EQ(Open(file, wrongHash).Error(),
            file + ": the file doesn't match its hash in the list of versions");
  // An empty hash is refused as well, instead of meaning that no check is wanted.
  EXPECT_FALSE(Open(file, "").Get());
  EXPECT_FALSE(BundleCache::Holds(file, wrongHash));
  EXPECT_NE(Open(file + "s", hash).Error(), "") << "there is no such file";
  EXPECT_TRUE(Assets::Bundles().empty());
}

TEST(BundleCache, ReportsTheFreeSpaceOfTheDisk) { EXPECT_GT(BundleCache::FreeSpace(), 0u); }

}  // namespace
}  // namespace Engine
