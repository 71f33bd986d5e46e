/*
 * Writes a bundle, the list with its hash and later some damage into a temporary folder, and opens
 * and checks the content again and again. Intact files and a damaged known_bundles.txt must be
 * accepted; a damaged list or bundle must throw with the advice to install the game again. Changes
 * stay on the disk from one start to the next, so their order matters.
 */
#include "engine/app/content.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "engine/assets/bundle_file.h"
#include "engine/base/state.h"
#include "engine/system/crypto.h"
#include "engine/system/files.h"
#include "engine/system/temporary_folder.h"

namespace Engine {
namespace {

TEST(Content, DamageIsNoticedAtTheNextStart) {
  const TemporaryFolder folder;
  const std::string file = folder.Path() + "/android/game", text = "Palm\n";
  std::filesystem::create_directory(folder.Path() + "/android");
  BundleWriter writer;
  writer.Add("Palm", "Palm.tree", AssetKind::Text, std::as_bytes(std::span(text)));
  ASSERT_TRUE(writer.Write(file));
  std::string bytes = *Files::Read(file);
  const std::string hash = Crypto::Hex(Crypto::Sha256(bytes)).substr(0, 32);
  const std::string listFile = folder.Path() + "/android/assetbundleversions.json",
                    list = R"({"OwnBundlesList":[{"BundleName":"game","BundleHash":")" + hash + R"("}]})";
  ASSERT_TRUE(Files::Write(listFile, list));
  const auto start = [&] {
    const State game;
    Files::UseFolder(folder.Path());
    Files::SetPackage(folder.Path());
    OpenContent();
    CheckOpenContent();
  };
  EXPECT_NO_THROW(start());
  EXPECT_NO_THROW(start());
  ASSERT_TRUE(Files::Write(folder.Path() + "/player/known_bundles.txt", hash));
  EXPECT_NO_THROW(start()) << "a damaged known_bundles.txt must only cause another check";
  const auto says = testing::ThrowsMessage<std::runtime_error>(testing::HasSubstr("install the game again"));
  ASSERT_TRUE(Files::Write(listFile, list.substr(0, 30)));  // a damaged list of bundles
  EXPECT_THAT(start, says);
  // The list must be whole again, or the next start would fail because of it and not because of
  // the bundle.
  ASSERT_TRUE(Files::Write(listFile, list));
  // Flipping one bit keeps the file's size, so only its contents can give it away.
  bytes.back() ^= 1;  // a damaged bundle
  ASSERT_TRUE(Files::Write(file, bytes));
  EXPECT_THAT(start, says);
}

}  // namespace
}  // namespace Engine
