/*
 * Plays sounds and music by event name. Fire looks the name up among the events read from the
 * bundles' "sounds" entries, stops what the event stops, then hands samples to the mixer or starts
 * a playlist. Music is first unpacked by a background task; Step picks up the result, moves
 * playlists on and ends the lowering of the music. The mixer has a lock, as the device's thread
 * uses it too, but the rest of SoundPlayer has none, so calls to it must not overlap.
 */
#include "engine/audio/audio.h"

#include <chrono>
#include <future>
#include <map>
#include <set>
#include <utility>

#include "engine/assets/bundle.h"
#include "engine/audio/device.h"
#include "engine/audio/mixer.h"
#include "engine/base/stack.h"
#include "engine/base/state.h"
#include "engine/describe/values.h"
#include "engine/scene/content_check.h"
#include "engine/scene/frame.h"
#include "engine/system/simulation.h"

namespace Engine {

namespace {

constexpr float musicFadeSeconds = 0.6f, soundFadeSeconds = 0.08f;

struct SoundEvent {
  std::string sound;                  // path of the event's own samples; may be empty
  std::vector<std::string> playlist;  // pieces of music, one after another, for ever
  std::vector<std::string> stop;      // names of the events that this event stops
  std::size_t bus = 0;
  float volume = 1;
  bool loop = false;
  float duckTo = 1, duckSeconds = 0;
  float minInterval = 0.03f;  // seconds in which the sound starts only once, however many bubbles pop
  // Marks the event's voices in the mixer, where Stop and Playing find them by it.
  std::uint32_t tag = 0;
  // Negative until the event first fires, so `minInterval` can't hold back the first time.
  double lastFired = -1;
  int line = 0;
};

class SoundPlayer {
 public:
  // Declared before `device` and therefore destroyed after it, as the device's thread calls Fill
  // until the device is closed.
  Mixer mixer;
  std::unique_ptr<AudioDevice> device;
  std::vector<std::string_view> fired = [] {
    std::vector<std::string_view> reserved;
    reserved.reserve(1000);  // so that a running level allocates nothing here
    return reserved;
  }();

  // The index is shared by `volumes`, `muted` and the gains in the mixer. An unknown name adds a
  // bus, even when Muted merely asks for it, so a bus can be muted before content names it.
  std::size_t FindOrAddBus(std::string_view name) {
    for (std::size_t i = 0; i < busNames.size(); ++i)
      if (busNames[i] == name) return i;
    Require(busNames.size() < Mixer::buses, "too many sound buses");
    busNames.emplace_back(name);
    return busNames.size() - 1;
  }
  void SetMuted(std::string_view name, bool value) {
    const std::size_t bus = FindOrAddBus(name);
    // `volumes` is left alone, so unmuting brings the old volume back.
    muted[bus] = value;
    ApplyVolume(bus, /*seconds=*/0.25f);
  }
  bool Muted(std::string_view name) { return muted[FindOrAddBus(name)]; }
  void SetVolume(std::string_view name, float volume, float seconds) {
    const std::size_t bus = FindOrAddBus(name);
    volumes[bus] = volume;
    ApplyVolume(bus, seconds);
  }

  /// Reads all events again, after bundles were opened or closed. Sounds continue, and can still be stopped
  /// if their event still exists. Music fades out if its event is gone.
  void Reload() {
    const auto oldEvents = std::exchange(events, {});  // moved, so `oldMusic` can point into it
    const SoundEvent* oldMusic = std::exchange(currentMusic, nullptr);
    bundlesWhenRead = Assets::Bundles().size();
    for (auto& bundle : Assets::Bundles())
      for (auto& entry : bundle->File().Entries())
        if (entry.kind == AssetKind::Text && entry.Extension() == "sounds") ReadEvents(entry);
    // ReadEvents gave the events new tags. Without the old ones, running voices could no longer be
    // stopped by name, and Step would take the current music for finished. Keeping `lastFired`
    // lets `minInterval` span a reload.
    for (const auto& [name, oldEvent] : oldEvents) {
      const auto newEvent = events.find(name);
      if (newEvent == events.end()) continue;
      newEvent->second.tag = oldEvent.tag;
      newEvent->second.lastFired = oldEvent.lastFired;
      // If the new playlist is too short for `pieceIndex`, currentMusic stays null, and the music
      // fades out as if its event were gone.
      if (&oldEvent == oldMusic && pieceIndex < newEvent->second.playlist.size())
        currentMusic = &newEvent->second;
    }
    if (oldMusic && !currentMusic) mixer.Stop(oldMusic->tag, musicFadeSeconds);
  }

  void Fire(std::string_view name) {
    if (fired.size() < fired.capacity()) {
      auto knownName = names.find(name);
      if (knownName == names.end()) knownName = names.emplace(name).first;
      fired.push_back(*knownName);
    }
    // Must come before the lookup, as Reload replaces the map. `bundlesWhenRead` starts at the
    // highest possible number, so the first call reads the events.
    if (bundlesWhenRead != Assets::Bundles().size()) Reload();
    const auto found = events.find(name);
    if (found == events.end()) return;
    SoundEvent& event = found->second;
    // This comes before the check of the interval, so an event that is fired again too soon still
    // stops the others.
    for (auto& other : event.stop) Stop(other);
    if (event.lastFired >= 0 && Frame::Time() - event.lastFired < double(event.minInterval)) return;
    event.lastFired = Frame::Time();
    if (!event.playlist.empty()) {
      // Firing the current music again lets it play on instead of starting it over.
      if (currentMusic == &event) return;
      if (currentMusic) mixer.Stop(currentMusic->tag, musicFadeSeconds);
      currentMusic = &event;
      pieceIndex = 0;
      StartMusicPiece();
    }
    if (!event.sound.empty()) {
      mixer.Play({FindSamples(event.sound), event.bus, event.volume, event.loop, event.tag});
      // A later sound replaces both the level and the end set by an earlier one. With duck=0.3,2.5
      // fired at 10 s, Step raises the music again at 12.5 s.
      if (event.duckTo < 1) {
        duckEnd = Frame::Time() + double(event.duckSeconds);
        duckVolume = event.duckTo;
        ApplyVolume(FindOrAddBus("Music"), /*seconds=*/0.15f);
      }
    }
  }

  void Step() {
    if (device) device->Step();
    if (duckVolume < 1 && Frame::Time() >= duckEnd) {
      duckVolume = 1;
      ApplyVolume(FindOrAddBus("Music"), /*seconds=*/0.8f);
    }
    // A deferred task reports `deferred` here and not `ready`, so it stays untouched until
    // something calls get().
    if (unpacking.valid() && unpacking.wait_for(std::chrono::seconds(0)) == std::future_status::ready)
      TakeUnpackedPiece();
    // Nothing of a piece plays while it is being unpacked, so without the test of `unpacking` Step
    // would skip it. A single piece loops in the mixer and needs no successor; with two,
    // pieceIndex goes 0, 1, 0.
    if (currentMusic && currentMusic->playlist.size() > 1 && !unpacking.valid() &&
        !mixer.Playing(currentMusic->tag)) {
      pieceIndex = (pieceIndex + 1) % currentMusic->playlist.size();
      StartMusicPiece();
    }
  }
  void FinishUnpacking() {
    if (unpacking.valid()) TakeUnpackedPiece();
  }

  /// Reports missing music, which the game would skip without a warning.
  void Check(const BundleEntry& file, const ContentCheck::Report& report) {
    ReadEvents(file);
    for (const auto& [name, event] : events)
      for (const std::string& path : event.playlist)
        if (std::ranges::none_of(Assets::Bundles(),
                                 [&](auto& bundle) { return bundle->File().Find(path, AssetKind::Music); }))
          report(std::string(file.source) + ':' + std::to_string(event.line) + ": there is no music \"" +
                 path + '"');
  }

 private:
  // The mixer knows just the resulting gain, so this must run after a change to `volumes`, `muted`
  // or `duckVolume`. A music volume of 0.5 lowered to 0.3 gives 0.15; muting gives 0.
  void ApplyVolume(std::size_t bus, float seconds) {
    const float duck = bus == FindOrAddBus("Music") ? duckVolume : 1;
    mixer.SetVolume(bus, muted[bus] ? 0 : volumes[bus] * duck, seconds);
  }

  void ReadEvents(const BundleEntry& entry) {
    const Tree tree(std::string(entry.source), std::string(entry.Text()));
    // "Audio/Main.sounds" gives "Audio/". Without a slash, rfind returns npos, npos + 1 wraps to
    // 0, and the folder is empty.
    const std::string folder(entry.path.substr(0, entry.path.rfind('/') + 1));
    for (auto& line : tree.Lines()) {
      SoundEvent event;
      event.bus = FindOrAddBus("Action");
      event.line = line.number;
      // Without child lines `sound` stays empty, and Fire then skips both the samples and the
      // lowering of the music.
      if (!line.children.empty()) event.sound = folder + std::string(line.head);
      for (auto& [key, value] : line.pairs) {
        const ReadContext context{tree, line.number};
        if (key == "bus")
          event.bus = FindOrAddBus(value);
        else if (key == "volume")
          ReadValue(event.volume, value, context);
        else if (key == "loop")
          ReadValue(event.loop, value, context);
        else if (key == "playlist")
          ReadValue(event.playlist, value, context);
        else if (key == "apart")
          ReadValue(event.minInterval, value, context);
        else if (key == "stop")
          ReadValue(event.stop, value, context);
        else if (key == "duck")
          ReadParts(value, context, event.duckTo, event.duckSeconds);
        else
          context.Fail("a sound has no field \"" + std::string(key) + '"');
      }
      // Reload doesn't reset `lastTag`, so a new event can't get the tag of a voice that still
      // plays for a removed one.
      event.tag = ++lastTag;
      if (!events.emplace(line.head, std::move(event)).second)
        tree.Fail(line.number, "duplicate sound \"" + std::string(line.head) + '"');
    }
  }

  void Stop(std::string_view name) {
    if (name == "all") {
      mixer.StopAll(/*seconds=*/0.3f);
      // Otherwise Step would find the music silent and start the next piece. Null also keeps a
      // piece that is still being unpacked from playing.
      currentMusic = nullptr;
      return;
    }
    const auto found = events.find(name);
    if (found == events.end()) return;
    mixer.Stop(found->second.tag, currentMusic == &found->second ? musicFadeSeconds : soundFadeSeconds);
    if (currentMusic == &found->second) currentMusic = nullptr;
  }

  static Samples FindSamples(std::string_view path) {
    for (auto& bundle : Assets::Bundles())
      if (auto* entry = bundle->File().Find(path, AssetKind::Sound))
        return Samples(bundle,
                       {reinterpret_cast<const std::int16_t*>(entry->data.data()), entry->data.size() / 2});
    return {};
  }

  // Needs a currentMusic and a pieceIndex within its playlist. If no bundle has the piece, nothing
  // starts, and in a longer playlist Step tries the one after it.
  void StartMusicPiece() {
    const std::string path = currentMusic->playlist[pieceIndex];
    if (const auto found = pieces.find(path); found != pieces.end()) return PlayPiece(found->second);
    for (auto& bundle : Assets::Bundles())
      if (auto* entry = bundle->File().Find(path, AssetKind::Music)) {
        // In a simulation without an audio device, music is only unpacked if a test calls FinishUnpacking.
        const bool isHeard = device || !Simulation::Running();
        // Replacing a future of std::async would also wait for its end, so this wait costs nothing.
        if (unpacking.valid() && isHeard) pieces[unpackingPath] = unpacking.get();
        // Set after the previous result is stored, as that still needs the old path.
        unpackingPath = path;
        // The task captures by value because the loop's variables may be gone when it runs. A
        // deferred task runs inside get(), on the thread that calls it.
        unpacking = std::async(isHeard ? std::launch::async : std::launch::deferred,
                               [bundle, data = entry->data] { return Samples(UnpackMusic(data)); });
        return;
      }
  }
  void TakeUnpackedPiece() {
    // Waits if the task hasn't finished. Afterwards `unpacking` is invalid, which tells Step that
    // no task is pending.
    const Samples samples = unpacking.get();
    pieces[unpackingPath] = samples;
    // The music may have changed while the piece was unpacked.
    if (currentMusic && currentMusic->playlist[pieceIndex] == unpackingPath) PlayPiece(samples);
  }
  /// Plays a piece and drops all others, as each takes 17 MB unpacked.
  void PlayPiece(Samples samples) {
    std::erase_if(pieces,
                  [this](const auto& kept) { return kept.first != currentMusic->playlist[pieceIndex]; });
    mixer.Play({samples, currentMusic->bus, currentMusic->volume, currentMusic->playlist.size() == 1,
                currentMusic->tag});
  }

  // A set doesn't move its strings when others are added, so the views in `fired` stay valid.
  std::set<std::string, std::less<>> names;  // the strings that `fired` points to
  std::map<std::string, SoundEvent, std::less<>> events;
  std::size_t bundlesWhenRead = ~std::size_t(0);  // number of open bundles when the events were read
  std::vector<std::string> busNames{"Music", "UI", "Action"};
  std::array<float, Mixer::buses> volumes = [] {
    std::array<float, Mixer::buses> all;
    all.fill(1);
    return all;
  }();
  std::array<bool, Mixer::buses> muted{};
  float duckVolume = 1;  // below 1 while a sound lowers the music
  double duckEnd = 0;
  std::uint32_t lastTag = 0;
  SoundEvent* currentMusic = nullptr;     // the event whose playlist is playing
  std::size_t pieceIndex = 0;             // in that playlist
  std::map<std::string, Samples> pieces;  // unpacked music, by path
  std::future<Samples> unpacking;
  std::string unpackingPath;
};

SoundPlayer& CurrentPlayer() { return State::Get<SoundPlayer>(); }

const ContentCheck soundsCheck([](const BundleEntry& file, const ContentCheck::Report& report) {
  if (file.Extension() != "sounds") return false;
  // A temporary player keeps the checked events apart from those of the running game, and the
  // files apart from each other.
  SoundPlayer().Check(file, report);
  return true;
});

}  // namespace

void Audio::Fire(std::string_view event) { CurrentPlayer().Fire(event); }
void Audio::SetMuted(std::string_view bus, bool muted) { CurrentPlayer().SetMuted(bus, muted); }
bool Audio::Muted(std::string_view bus) { return CurrentPlayer().Muted(bus); }
void Audio::SetVolume(std::string_view bus, float volume, float seconds) {
  CurrentPlayer().SetVolume(bus, volume, seconds);
}
void Audio::SetPaused(bool paused) { CurrentPlayer().mixer.SetPaused(paused); }
void Audio::Reload() { CurrentPlayer().Reload(); }
bool Audio::OpenDevice() {
  auto& player = CurrentPlayer();
  // The object is kept even if no device could be opened, as its Step tries again later.
  if (!player.device) player.device = std::make_unique<AudioDevice>(player.mixer);
  return player.device->IsOpen();
}
void Audio::Step() { CurrentPlayer().Step(); }
const std::vector<std::string_view>& Audio::Fired() { return CurrentPlayer().fired; }
void Audio::Mix(std::span<std::int16_t> out) { CurrentPlayer().mixer.Fill(out); }
void Audio::FinishUnpacking() { CurrentPlayer().FinishUnpacking(); }

}  // namespace Engine
