/*
 * Sends a small picture through PNG, which must keep each pixel, and JPEG, which may shift
 * colours, and checks that empty, foreign or truncated data decodes to nothing.
 */
#include "engine/render/bitmap.h"

#include <gtest/gtest.h>

namespace Engine {
namespace {

TEST(Bitmap, GoesToFilesAndBack) {
  Bitmap picture(3, 2, {10, 200, 30, 128});
  picture.At(2, 0) = {255, 0, 0};
  const std::string png = picture.ToPng(), jpeg = picture.ToJpeg();
  const auto same = Bitmap::Decode(png);
  ASSERT_TRUE(same);
  EXPECT_EQ(same->width, 3);
  EXPECT_EQ(same->pixels, picture.pixels);

  EXPECT_EQ(jpeg.substr(0, 2), "\xff\xd8") << "every JPEG file begins with these bytes";
  const auto plain = Bitmap::Decode(jpeg);
  ASSERT_TRUE(plain);
  EXPECT_EQ(plain->height, 2);
  EXPECT_NEAR(plain->At(0, 1).g, 200, 20);
  // JPEG stores no alpha, so the 128 from above comes back as 255.
  EXPECT_EQ(plain->At(0, 1).a, 255);

  for (const std::string& other :
       {std::string(), std::string("BM no picture"), png.substr(0, png.size() / 2)})
    EXPECT_FALSE(Bitmap::Decode(other)) << other.size();
}

}  // namespace
}  // namespace Engine
