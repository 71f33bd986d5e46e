/*
 * Checks that AudioStatusService passes the player's music and effects settings to the audio
 * service on a phone, using a fake service that writes down each switch as text.
 */
#include "game/player/audio_status_service.h"

#include "game/core/audio/audio_service.h"
#include "game/core/service_locator.h"
#include "game/player/player_device.h"

namespace com::kvib::qiv::service {
namespace {

using AudioStatus = PlayerTest;

TEST_F(AudioStatus, AppliesThePlayersSoundSettingsOnceAndOnlyOnAPhone) {
  struct Switches : Engine::Tracked, Vexo::Audio::IAudioService {
    void PlaySound(Vexo::Audio::PlayAudioAction) override {}
    void PlayMusic(Vexo::Audio::PlayAudioAction) override {}
    void StopSound(Vexo::Audio::StopAudioAction) override {}
    void EnableMusic(bool enabled) override { calls.push_back(enabled ? "music" : "no music"); }
    void EnableSFX(bool enabled) override { calls.push_back(enabled ? "effects" : "no effects"); }
    // Never cleared, so the second round's comparison with the same two entries proves that
    // nothing was added.
    Texts calls;
  } audio;
  Vexo::ServiceLocator::SetAudioService(&audio);
  User().PlayMusic = false;
  AudioStatusService::Instance().Initialize();
  EXPECT_EQ(audio.calls, Texts{}) << "only phones check this";

  User().DeviceOs = "android";
  for (int check = 0; check < 2; ++check) {
    // Going 1 past the delay makes a check due in the next Step.
    SkipTime(AudioStatusService::DEVICE_AUDIOSTATE_CHECK_DELAY + 1);
    Step();
    EXPECT_EQ(audio.calls, (Texts{"effects", "no music"})) << "the second check must not repeat the calls";
  }
}

}  // namespace
}  // namespace com::kvib::qiv::service
