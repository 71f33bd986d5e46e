// What the game sounds like, measured as it leaves the mixer.
#include <gtest/gtest.h>

#include <cmath>

#include "engine/app/content.h"
#include "engine/app/test_world.h"
#include "engine/assets/bundle.h"
#include "engine/audio/audio.h"
#include "engine/audio/samples.h"
#include "engine/scene/frame.h"

namespace {

using Engine::Audio, Engine::Samples;
using Recording = std::vector<std::int16_t>;  // left and right in turn

constexpr int compressedAbove = 24000;  // the mixer compresses louder peaks

Recording Record(float seconds) {
  Recording all;
  for (int frame = 0; frame < static_cast<int>(seconds * 60); ++frame) {
    Engine::Frame::Advance(1 / 60.);
    Audio::Step();
    std::int16_t piece[2 * Samples::rate / 60];
    Audio::Mix(piece);
    all.insert(all.end(), std::begin(piece), std::end(piece));
  }
  return all;
}

/// Returns the level of each tenth of a second in dB full scale, loudest first.
std::vector<double> Loudness(const Recording& heard) {
  constexpr std::size_t tenth = 2 * Samples::rate / 10;
  std::vector<double> all;
  for (std::size_t at = 0; at + tenth <= heard.size(); at += tenth) {
    double sum = 1;
    for (std::size_t i = at; i < at + tenth; ++i) sum += double(heard[i]) * heard[i];
    all.push_back(10 * std::log10(sum / tenth / (32768. * 32768)));
  }
  std::ranges::sort(all, std::greater());
  return all;
}

int Peak(const Recording& heard) {
  int most = 0;
  for (int value : heard) most = std::max(most, std::abs(value));
  return most;
}

/// Returns the sharpest bend of the waveform: a click has a sharp one.
int SharpestBend(std::span<const std::int16_t> s) {
  int most = 0;
  for (std::size_t i = 4; i < s.size(); ++i) most = std::max(most, std::abs(s[i] - 2 * s[i - 2] + s[i - 4]));
  return most;
}

class GameSounds : public testing::Test {
 protected:
  void SetUp() override { Engine::OpenContent(); }
  template <class F>
  static int ForEach(Engine::AssetKind kind, F&& call) {
    int count = 0;
    for (const auto& bundle : Engine::Assets::Bundles())
      for (const Engine::BundleEntry& entry : bundle->File().Entries())
        if (entry.kind == kind) ++count, call(entry);
    return count;
  }
  Engine::TestWorld world;
};

TEST_F(GameSounds, AllEffectsAreAboutEquallyLoud) {
  const int count = ForEach(Engine::AssetKind::Sound, [](const Engine::BundleEntry& entry) {
    const std::string name(entry.path.substr(entry.path.rfind('/') + 1));
    SCOPED_TRACE(name);
    Audio::Fire(name);
    const Recording heard = Record(/*seconds=*/1.5f);
    Audio::Fire("Silence");
    Record(0.5f);  // until the sound has faded out
    const double loudest = Loudness(heard)[0];
    // In dB full scale: 0 would be the loudest possible sound.
    EXPECT_GT(loudest, -32) << "the effect can hardly be heard beside the others";
    EXPECT_LT(loudest, -11) << "the effect drowns the others";
    EXPECT_LT(Peak(heard), compressedAbove) << "the mixer would compress its loudest parts";
  });
  EXPECT_GT(count, 50);
}

TEST_F(GameSounds, EachPieceOfMusicLastsAMinuteAndLoopsWithoutAClick) {
  const int pieces = ForEach(Engine::AssetKind::Music, [](const Engine::BundleEntry& entry) {
    SCOPED_TRACE(entry.path);
    const Recording piece = Engine::UnpackMusic(entry.data);
    const std::size_t seconds = piece.size() / 2 / Samples::rate;  // two channels
    EXPECT_GE(seconds, 60u);
    EXPECT_LT(Peak(piece), compressedAbove) << "the mixer would compress its loudest parts";
    const double quietest = Loudness(piece).back();
    EXPECT_GT(quietest, -50) << "the music must not have a silent gap";
    // A click is a sharp bend of the waveform. Where the loop's end meets its beginning, the waveform must be
    // far smoother than at the piece's own sharpest sound.
    Recording seam(piece.end() - 8, piece.end());
    seam.insert(seam.end(), piece.begin(), piece.begin() + 8);
    EXPECT_LT(SharpestBend(seam), SharpestBend(piece) / 40);
  });
  EXPECT_GE(pieces, 2);
}

}  // namespace
