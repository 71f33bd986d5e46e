#include "engine/app/content.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "engine/assets/bundle_file.h"
#include "engine/base/state.h"
#include "engine/system/crypto.h"
#include "engine/system/files.h"
#include "engine/system/temporary_folder.h"

namespace Engine {
namespace {

TEST(Content, ADamagedBundleOfTheGameIsNoticedAtTheNextStart) {
  const TemporaryFolder folder;
  const std::string file = folder.Path() + "/android/game", text = "Palm\n";
  std::filesystem::create_directory(folder.Path() + "/android");
  BundleWriter writer;
  writer.Add("Palm", "Palm.tree", AssetKind::Text, std::as_bytes(std::span(text)));
  ASSERT_TRUE(writer.Write(file));
  std::string bytes = *Files::Read(file);
  const std::string hash = Crypto::Hex(Crypto::Sha256(bytes)).substr(0, 32);
  ASSERT_TRUE(Files::Write(folder.Path() + "/android/assetbundleversions.json",
                           R"({"OwnBundlesList":[{"BundleName":"game","BundleHash":")" + hash + R"("}]})"));
  const auto start = [&] {
    const State game;
    Files::UseFolder(folder.Path());
    Files::SetPackage(folder.Path());
    OpenContent();
    CheckOpenContent();
  };
  EXPECT_NO_THROW(start());
  EXPECT_NO_THROW(start());
  bytes.back() ^= 1;
  ASSERT_TRUE(Files::Write(file, bytes));
  EXPECT_THROW(start(), std::runtime_error);
}

}  // namespace
}  // namespace Engine
