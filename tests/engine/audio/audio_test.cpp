/*
 * Plays sounds without hardware and judges them by the samples that come out. The fixture adds a
 * bundle with tones and a list of events. A test fires events and calls Play(), which runs frames
 * and collects what Audio::Mix() returns; the highest sample then tells how loud it was, and the
 * largest step whether it clicked. Two tests deal with a missing output device instead, and the
 * last one drives a Mixer directly.
 */
#include "engine/audio/audio.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <thread>

#include "engine/app/app.h"
#include "engine/assets/bundle.h"
#include "engine/audio/mixer.h"
#include "engine/scene/frame.h"

namespace Engine {
namespace {

/// Samples reach this value in each of these tests' sounds.
constexpr int toneLoudness = 8000;

// Makes a sine wave for two channels, whose samples alternate. The integer division i / 2 gives
// both channels of one moment the same value: 0 and 1 give 0, 2 and 3 give 1. Tone(100, 1) holds
// 100 whole waves, so its end fits its beginning when it loops.
std::vector<std::int16_t> Tone(int hertz, float seconds) {
  std::vector<std::int16_t> samples(static_cast<std::size_t>(seconds * Samples::rate) * 2);
  for (std::size_t i = 0; i < samples.size(); ++i)
    samples[i] =
        static_cast<std::int16_t>(toneLoudness * std::sin(6.2831853 * hertz * double(i / 2) / Samples::rate));
  return samples;
}
/// Returns the largest difference between two samples in a row. A large one is heard as a click.
int LargestStep(std::span<const std::int16_t> s) {
  int most = 0;
  // The sample before this one in the same channel is two places back, as the channels alternate.
  // The subtraction is done in int, so even the largest step of 16-bit samples does not overflow.
  for (std::size_t i = 2; i < s.size(); ++i) most = std::max(most, std::abs(s[i] - s[i - 2]));
  return most;
}
int Loudest(std::span<const std::int16_t> s) {
  int most = 0;
  // Samples are widened to int, because the absolute value of -32768 does not fit into 16 bits. An
  // empty span gives 0.
  for (int v : s) most = std::max(most, std::abs(v));
  return most;
}

class AudioTest : public testing::Test {
 protected:
  void SetUp() override {
    const auto pop = Tone(440, 0.2f), music = Tone(100, 1);
    const auto packed = PackMusic(music);
    // The tests rely on these numbers: a second coin within 0.1 s must not add to the first, and
    // "Won" lowers the music to 0.25 for 1 s. Both "Pop" and "Coin" last 0.2 s.
    const std::string events =
        "Pop bus=Action\n  tone 440 0.2\n"
        "Coin bus=UI apart=0.1\n  tone 440 0.2\n"
        "Won bus=UI duck=0.25,1\n  tone 440 0.2\n"
        "Theme bus=Music playlist=Music/Bay\n"
        "StopTheme stop=Theme\n"
        "Silence stop=all\n";
    BundleWriter writer;
    // The result only views the memory of v. The sounds and the event text are local variables of
    // SetUp() and so outlive the call of Pack() below.
    auto bytes = [](const auto& v) { return std::as_bytes(std::span(v)); };
    writer.Add("Audio/Effects", "content/game/Audio/Effects.sounds", AssetKind::Text, bytes(events));
    for (const char* name : {"Audio/Pop", "Audio/Coin"}) writer.Add(name, "", AssetKind::Sound, bytes(pop));
    writer.Add("Audio/Won", "", AssetKind::Sound, bytes(pop));
    writer.Add("Music/Bay", "", AssetKind::Music, packed);
    Assets::Add("game", BundleFile::Open(writer.Pack()));
  }
  /// Runs frames of 1/60 s and returns their samples.
  std::vector<std::int16_t> Play(float seconds) {
    std::vector<std::int16_t> all;
    // The small tolerance absorbs the rounding errors of adding 1/60 again and again, which could
    // otherwise cause one frame too many. Play(0.5f) runs 30 frames.
    for (float t = 0; t < seconds - 1e-4f; t += 1 / 60.f) {
      // The clock moves first, then Step() handles what has been fired, and only then are the
      // samples of this frame fetched.
      Frame::Advance(1 / 60.);
      Audio::Step();
      // These are 800 moments of two channels; 60 such frames make 48000 moments per second.
      std::int16_t frame[1600];
      Audio::Mix(frame);
      all.insert(all.end(), std::begin(frame), std::end(frame));
    }
    return all;
  }
};

TEST_F(AudioTest, MusicLoopsWithoutAGapAndMutesWithoutAJump) {
  // The theme is a tone of 100 Hz. A step between two samples that is larger than the tone's own is heard as
  // a click. Vorbis is not exact, hence the 60.
  const int calm = LargestStep(Tone(100, 1)) + 60;
  Audio::Fire("Theme");
  // This must come before the first frame. Otherwise, how much of the theme is heard would depend
  // on how quickly it is unpacked.
  Audio::FinishUnpacking();
  // The music is 1 s long, so 2.5 s contain the place where it starts over at least twice.
  auto heard = Play(2.5f);
  EXPECT_GT(Loudest(heard), 0.9 * toneLoudness);
  EXPECT_LT(LargestStep(heard), calm) << "the music must loop without a jump";
  Audio::SetMuted("Music", true);
  heard = Play(0.5f);
  EXPECT_LT(LargestStep(heard), calm) << "muting must not cause a click";
  // The last 4000 values are the final 2.5 frames, so the fade has the rest of the half second to
  // reach silence.
  EXPECT_EQ(Loudest(std::span(heard).last(4000)), 0) << "after half a second, muted music must be silent";
  Audio::SetMuted("Music", false);
  EXPECT_GT(Loudest(Play(0.5f)), 0.9 * toneLoudness);
  Audio::Fire("StopTheme");
  // Gives the music time to fade out. What is heard meanwhile does not matter.
  Play(1);
  EXPECT_EQ(Loudest(Play(0.2f)), 0);
}

TEST_F(AudioTest, OpeningAnotherBundleNeitherStopsTheMusicNorStartsItTwice) {
  Audio::Fire("Theme");
  Audio::FinishUnpacking();
  // This bundle is empty: only the act of adding it could disturb the music.
  Assets::Add("island", BundleFile::Open(BundleWriter().Pack()));
  Play(0.1f);
  Audio::Fire("Theme");
  const auto heard = Play(1.5f);
  EXPECT_GT(Loudest(heard), 0.9 * toneLoudness);
  // Two copies in step would reach 16000, while the limit here is 8800.
  EXPECT_LT(Loudest(heard), 1.1 * toneLoudness) << "the music must not play twice at once";
  Audio::Fire("StopTheme");
  Play(1);
  EXPECT_EQ(Loudest(Play(0.2f)), 0);
}

TEST_F(AudioTest, EverythingIsSilentWhileTheGameIsPaused) {
  Audio::Fire("Theme");
  Audio::FinishUnpacking();
  Play(0.5f);
  App::SetPaused(true);
  // Frames and mixing go on during the pause, so the fade to silence can be examined.
  const auto heard = Play(0.5f);
  const int calm = LargestStep(Tone(100, 1)) + 60;  // the theme is this tone, but Vorbis is not exact
  EXPECT_LT(LargestStep(heard), calm) << "pausing must not cause a click";
  EXPECT_EQ(Loudest(std::span(heard).last(4000)), 0) << "after half a second, a paused game must be silent";
  App::SetPaused(false);
  EXPECT_GT(Loudest(Play(0.5f)), 0.9 * toneLoudness);
}

TEST_F(AudioTest, ASoundFiredManyTimesAtOncePlaysOnce) {
  for (int i = 0; i < 10; ++i) Audio::Fire("Pop");
  // Ten pops added up would go far beyond one tone, but the limit is 8080, just above the 8000 of
  // a single one.
  EXPECT_LT(Loudest(Play(0.1f)), 1.01 * toneLoudness);
  Audio::Fire("Nothing");  // an unknown event
  // Ten pops and one unknown event make 11: an event is recorded even if it makes no sound.
  EXPECT_EQ(Audio::Fired().size(), 11u) << "every event must be recorded for tests";

  // Together with the first 0.1 s, this takes the pop past its end.
  Play(0.2f);
  EXPECT_EQ(Loudest(Play(0.1f)), 0) << "the pop takes 0.2 s";
  for (int coin = 0; coin < 2; ++coin) {
    Audio::Fire("Coin");
    // The second coin follows 0.05 s after the first, which still sounds then. Starting it as well
    // would raise the peak above that of one tone.
    EXPECT_LT(Loudest(Play(0.05f)), 1.01 * toneLoudness) << "sounds that follow closely must not add up";
  }
}

TEST_F(AudioTest, AnEventCanLowerTheMusicForAWhile) {
  Audio::Fire("Theme");
  Audio::FinishUnpacking();
  Play(0.5f);
  // "Won" lowers the music to a quarter for a second. Its own sound is muted, so only the music is heard.
  Audio::SetMuted("UI", true);
  Audio::Fire("Won");
  // Leaves time for the music to sink. The next 0.3 s then lie between 0.4 and 0.7 s after the
  // event, well within its second. A quarter of 8000 is 2000, and the limit is 2400.
  Play(0.4f);
  EXPECT_LT(Loudest(Play(0.3f)), 0.3 * toneLoudness);
  // Now 2.2 s have passed since the event, so the music must be back.
  Play(1.5f);
  EXPECT_GT(Loudest(Play(0.3f)), 0.9 * toneLoudness);
}

TEST_F(AudioTest, ADeviceThatComesLateIsOpened) {
  // SDL chooses its audio driver by this variable. No driver is called "none", so opening fails,
  // whereas "dummy" is a driver that needs no hardware.
  setenv("SDL_AUDIODRIVER", "none", 1);
  EXPECT_FALSE(Audio::OpenDevice());
  setenv("SDL_AUDIODRIVER", "dummy", 1);
  // The search takes place on another thread, so this waits for it, but gives up after 5000 rounds
  // of at least 1 ms.
  for (int i = 0; i < 5000 && !Audio::OpenDevice(); ++i) {
    Audio::Step();  // lets a worker thread look for a device
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  EXPECT_TRUE(Audio::OpenDevice());
  // The variable belongs to the whole process and would otherwise affect later tests.
  unsetenv("SDL_AUDIODRIVER");
}

TEST_F(AudioTest, EventsFiredWithoutADeviceAreNotHeardLater) {
  setenv("SDL_AUDIODRIVER", "none", 1);
  EXPECT_FALSE(Audio::OpenDevice());
  Audio::Fire("Pop");
  // These 15 frames take 0.25 s, but nothing is mixed in them. A pop that had been kept waiting
  // would begin in the Mix() below.
  for (int frame = 0; frame < 15; ++frame) {
    Frame::Advance(1 / 60.);
    Audio::Step();
  }
  std::int16_t next[1600];
  Audio::Mix(next);
  EXPECT_EQ(Loudest(next), 0);
  unsetenv("SDL_AUDIODRIVER");
}

TEST(Mixer, KeepsManySoundsTogetherInRangeAndDropsTheOldest) {
  Mixer mixer;
  // The tags number the sounds in the order of their start, so 0 is the oldest and 99 the newest.
  for (std::uint32_t i = 0; i < 100; ++i) mixer.Play({.samples = Samples(Tone(440, 0.1f)), .tag = i});
  // This is as much as three frames of sound, or 0.05 s, so the tones of 0.1 s still play after
  // the first Fill().
  std::vector<std::int16_t> out(4800);
  mixer.Fill(out);
  EXPECT_GT(Loudest(out), 28000) << "many sounds must be loud, but within the range of 16 bits";
  EXPECT_FALSE(mixer.Playing(0)) << "there are fewer than 100 voices, so the oldest sounds must go";
  EXPECT_TRUE(mixer.Playing(99));
  // Each call overwrites `out`, so the check below sees only the time from 0.15 to 0.2 s, after
  // all tones have ended.
  mixer.Fill(out), mixer.Fill(out), mixer.Fill(out);
  EXPECT_EQ(Loudest(out), 0) << "all sounds have ended";
}

}  // namespace
}  // namespace Engine
