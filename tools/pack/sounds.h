// Sounds and music from text.
//
// Effects.sounds lists sound effects by name (see engine/audio/audio.h). Below each name is its sound.
// Times are in seconds, and pitches in hertz:
//   UISelect bus=UI
//     tone 880>1320 0.08 wave=glass gain=0.5 at=0.02 pan=-0.2 attack=0.01
//     noise 0.2 low=900 high=5000 gain=0.2
//     room 0.15                            # reverberation
//
// Bay.music is one piece that loops. A note lasts one step; "-" holds it, "." is silence, and "|" is ignored:
//   tempo 96 steps=2                       # beats a minute, steps a beat
//   voice Lead wave=marimba gain=0.4 pan=0.2
//   voice Drums wave=drums gain=0.3        # k kick, s snare, h hat, b block
//   part A
//     Lead  E5 - G5 . | C4+E4+G4 - - -
//     Drums k h s h   | k h s h
//   play A A B A
//   room 0.25
#pragma once
#include "pack/content.h"
#include "pack/store.h"

namespace Pack {

/// Returns one job, which makes all sound effects of a .sounds file.
std::vector<Job> PlanSounds(const Source& source, const Content& content);
/// Returns the job that makes the piece of a .music file.
std::vector<Job> PlanMusic(const Source& source, const Content& content);

}  // namespace Pack
