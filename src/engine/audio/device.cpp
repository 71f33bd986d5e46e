#include "engine/audio/device.h"

#include <SDL.h>

#include "engine/audio/mixer.h"
#include "engine/scene/frame.h"
#include "engine/system/clock.h"

namespace Engine {

AudioDevice::AudioDevice(Mixer& mixer) : mixer(mixer) {
  if (!SDL_InitSubSystem(SDL_INIT_AUDIO)) TryToOpen();
}

AudioDevice::~AudioDevice() {
  if (opening.valid()) opening.wait();
  if (id) SDL_CloseAudioDevice(id);
  SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

void AudioDevice::TryToOpen() {
  SDL_AudioSpec wanted{};
  wanted.freq = Samples::rate;
  wanted.format = AUDIO_S16SYS;
  wanted.channels = 2;
  wanted.samples = 512;  // 11 ms; a longer buffer would delay the sounds noticeably
  wanted.userdata = &mixer;
  wanted.callback = [](void* mixer, Uint8* out, int bytes) {
    static_cast<Mixer*>(mixer)->Fill(
        {reinterpret_cast<std::int16_t*>(out), static_cast<std::size_t>(bytes) / 2});
  };
  id = SDL_OpenAudioDevice(/*device=*/nullptr, /*iscapture=*/0, &wanted, /*obtained=*/nullptr,
                           /*allowed_changes=*/0);
  if (!id) return;
  driver = SDL_GetCurrentAudioDriver();
  SDL_PauseAudioDevice(id, /*pause_on=*/0);  // SDL opens devices paused
}

void AudioDevice::Step() {
  if (!IsOpen()) DiscardMix();
  if (Clock::RealSeconds() < nextCheck) return;
  nextCheck = Clock::RealSeconds() + secondsBetweenChecks;
  const bool isOpening =
      opening.valid() && opening.wait_for(std::chrono::seconds(0)) != std::future_status::ready;
  if (isOpening) return;
  if (SDL_GetAudioDeviceStatus(id) != SDL_AUDIO_STOPPED) {  // the device works
    secondsBetweenChecks = shortestWait;
    return;
  }
  // Waits longer after each attempt, as SDL 2.32 leaks a thread and three open files when an attempt fails.
  secondsBetweenChecks *= 1.05;
  opening = std::async(std::launch::async, [this] {
    Reopen();
    SDL_TLSCleanup();  // frees what SDL keeps for this thread
  });
}

void AudioDevice::Reopen() {
  id = 0;  // SDL_AudioInit closes the old device
  // Only tries the driver that worked before. Another driver might take the sound card for itself, and lock
  // out the sound server.
  const bool hasFailed = SDL_AudioInit(driver) != 0;
  if (hasFailed) return;
  // While there is no audio device, TryToOpen would only write errors into the log.
  if (SDL_GetNumAudioDevices(/*iscapture=*/0)) TryToOpen();
}

/// Mixes the sounds and discards the result. Otherwise, all sounds fired meanwhile would play at once when a
/// device opens, and finished music would stay in memory.
void AudioDevice::DiscardMix() {
  discardedMix.resize(2 * static_cast<std::size_t>(double(Frame::UnscaledDelta()) * Samples::rate));
  mixer.Fill(discardedMix);
}

}  // namespace Engine
