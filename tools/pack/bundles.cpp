#include "pack/bundles.h"

#include <map>
#include <stdexcept>

#include "engine/text/characters.h"
#include "pack/fonts.h"
#include "pack/islands/models.h"
#include "pack/islands/scene.h"
#include "pack/pets/pets.h"
#include "pack/pictures.h"
#include "pack/sounds.h"
#include "pack/sprite_pages.h"

namespace Pack {

namespace {

enum class Use {
  Text,     // copied into the bundle unchanged
  Picture,  // rendered onto a texture page
  Made,     // other assets are made from the file
};

/// How to pack files whose names have this ending. The first match in fileKinds counts.
struct FileKind {
  std::string_view ending;
  Use use;
  /// Returns the jobs that make assets from the file.
  std::vector<Job> (*plan)(const Source&, const Content&) = nullptr;
};
constexpr FileKind fileKinds[] = {
    {"/pictures.tree", Use::Picture},
    {".svg", Use::Picture},
    {"/fonts.tree", Use::Made, PlanFonts},
    {".sounds", Use::Text, PlanSounds},  // the game also needs the text: it says how to play the sounds
    {".music", Use::Made, PlanMusic},
    {".island", Use::Made, PlanIsland},
    {".models", Use::Made, PlanModels},
    {".kit", Use::Made},  // goes into the models that use it
    {"/looks.pets", Use::Made, PlanPets},
    {".parts", Use::Made},  // goes into the pets that use it
    {".tree", Use::Text},
    {".csv", Use::Text},
    {".level", Use::Text},
    {".json", Use::Text},
    {".glsl", Use::Text},
};

const FileKind* KindOf(const Source& source) {
  for (const FileKind& kind : fileKinds)
    if (source.file.ends_with(kind.ending)) return &kind;
  return nullptr;
}
bool Is(const Source& source, Use use) {
  const FileKind* kind = KindOf(source);
  return kind && kind->use == use;
}

/// Fails if the text isn't UTF-8, or contains U+FFFD, which stands for a lost letter. Skips SVGs, as they may
/// have another encoding.
void CheckLetters(const Source& source) {
  if (source.file.ends_with(".svg")) return;
  int line = 1;
  for (std::string_view rest = source.bytes; !rest.empty();) {
    const char32_t letter = Engine::TakeCharacter(rest);
    if (letter == 0xfffd)
      throw std::runtime_error(source.file + ':' + std::to_string(line) +
                               ": invalid character; save the file as UTF-8");
    line += letter == '\n';
  }
}

/// The pictures have a separate job, so they aren't packed again when only a text has changed.
Job PlanSprites(const Bundle& bundle, Store& parts) {
  std::string key;
  for (const Source& source : bundle.sources)
    if (Is(source, Use::Picture)) key += Digest({source.path, source.file, source.digest});
  return {Digest({"sprites", key}), [&bundle, &parts](Product& product) {
            Mistakes mistakes;
            AddSprites(PlanPictures(bundle, mistakes), parts, mistakes, product);
            mistakes.ThrowIfAny();
          }};
}

}  // namespace

Job PlanBundle(const Bundle& bundle, const Content& content, Stores& stores, Mistakes& mistakes) {
  std::vector<Job> jobs;
  std::string key;
  std::map<std::string, const Source*> paths;
  for (const Source& source : bundle.sources) {
    // Even a bundle with a faulty source is stored. The key must include this source, so that the bundle is
    // packed again after the source is corrected.
    key += Digest({source.path, source.file, source.digest});
    mistakes.Try([&] {
      const FileKind* kind = KindOf(source);
      if (!kind) throw std::runtime_error(source.file + ": unknown type of file");
      const auto [same, fresh] = paths.try_emplace(source.path + std::string(kind->ending), &source);
      if (!fresh)
        throw std::runtime_error(source.file + ": same path in the bundle as " + same->second->file +
                                 "; rename one of them");
      CheckLetters(source);
      if (kind->plan)
        for (Job& job : kind->plan(source, content)) jobs.push_back(std::move(job));
    });
  }
  for (const Job& job : jobs) key += job.key;
  const Job sprites = PlanSprites(bundle, stores.parts);
  stores.large.MarkUsed(sprites);

  return {Digest({"bundle", key}), [&bundle, &stores, jobs, sprites](Product& product) {
            Mistakes own;
            std::vector<std::unique_ptr<Engine::BundleFile>> made(jobs.size() + 1);
            own.Try([&] { made.back() = stores.large.Get(sprites); });
            SideBySide(jobs.size(), own, [&](std::size_t i) { made[i] = stores.parts.Get(jobs[i]); });
            own.ThrowIfAny();
            for (auto& part : made) product.Add(std::move(part));
            for (const Source& source : bundle.sources)
              if (Is(source, Use::Text))
                product.AddBorrowed(source.path, Engine::AssetKind::Text,
                                    std::as_bytes(std::span(source.bytes)), source.file);
          }};
}

}  // namespace Pack
