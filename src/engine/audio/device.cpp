#include "engine/audio/device.h"

#include <SDL.h>

#include "engine/audio/mixer.h"

namespace Engine {

AudioDevice::AudioDevice(Mixer& mixer) {
  if (SDL_InitSubSystem(SDL_INIT_AUDIO)) return;
  SDL_AudioSpec wanted{};
  wanted.freq = Samples::rate;
  wanted.format = AUDIO_S16SYS;
  wanted.channels = 2;
  wanted.samples = 512;  // 11 ms: a pop sounds when it is seen
  wanted.userdata = &mixer;
  wanted.callback = [](void* mixer, Uint8* out, int bytes) {
    static_cast<Mixer*>(mixer)->Fill(
        {reinterpret_cast<std::int16_t*>(out), static_cast<std::size_t>(bytes) / 2});
  };
  id = SDL_OpenAudioDevice(nullptr, 0, &wanted, nullptr, 0);
  if (id) SDL_PauseAudioDevice(id, 0);
}

AudioDevice::~AudioDevice() {
  if (id) SDL_CloseAudioDevice(id);
  SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

}  // namespace Engine
