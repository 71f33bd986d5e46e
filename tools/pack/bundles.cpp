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
  Text,        // copied into the bundle unchanged
  Picture,     // rendered onto a texture page
  SourceOnly,  // the bundle gets only what is made from the file, not the file itself
};

/// How to pack files whose names have this ending.
struct FileKind {
  std::string_view ending;
  Use use;
  /// Returns the jobs that make assets from the file.
  std::vector<Job> (*plan)(const Source&, const Content&) = nullptr;
};
/// The first kind with a fitting ending counts, so "/fonts.tree" stands before ".tree".
constexpr FileKind fileKinds[] = {
    {"/pictures.tree", Use::Picture},
    {".svg", Use::Picture},
    {"/fonts.tree", Use::SourceOnly, PlanFonts},
    {".sounds", Use::Text, PlanSounds},  // the game also needs the text: it says how to play the sounds
    {".music", Use::SourceOnly, PlanMusic},
    {".island", Use::SourceOnly, PlanIsland},
    {".models", Use::SourceOnly, PlanModels},
    {".kit", Use::SourceOnly},  // goes into the models that use it
    {"/looks.pets", Use::SourceOnly, PlanPets},
    {".parts", Use::SourceOnly},  // goes into the pets that use it
    {".tree", Use::Text},
    {".csv", Use::Text},
    {".level", Use::Text},
    {".json", Use::Text},
    {".glsl", Use::Text},
};

const FileKind* FindKind(const Source& source) {
  for (const FileKind& kind : fileKinds)
    if (source.file.ends_with(kind.ending)) return &kind;
  return nullptr;
}
bool IsUsedAs(const Source& source, Use use) {
  const FileKind* kind = FindKind(source);
  return kind && kind->use == use;
}

/// Fails if the text isn't UTF-8, or contains U+FFFD, which stands for a lost letter. Skips SVGs, as they may
/// have another encoding.
void CheckEncoding(const Source& source) {
  if (source.file.ends_with(".svg")) return;
  int line = 1;
  for (std::string_view unread = source.bytes; !unread.empty();) {
    const char32_t character = Engine::TakeCharacter(unread);
    if (character == 0xfffd)
      throw std::runtime_error(source.file + ':' + std::to_string(line) +
                               ": invalid character; save the file as UTF-8");
    line += character == '\n';
  }
}

/// Returns a job that makes the bundle's sprites and their texture pages. It is separate from the bundle's
/// job, so that the pages aren't packed again when only a text has changed. `drawnPictures` keeps each
/// picture that was drawn, so that only changed ones are drawn again.
Job PlanSprites(const Bundle& bundle, Store& drawnPictures) {
  std::string pictureDigests;
  for (const Source& source : bundle.sources)
    if (IsUsedAs(source, Use::Picture)) pictureDigests += Digest({source.path, source.file, source.digest});
  // The job runs again when its key changes, so the key depends on all pictures.
  const std::string key = Digest({"sprites", pictureDigests});
  return {key, [&bundle, &drawnPictures](Product& product) {
            Mistakes mistakes;
            AddSprites(PlanPictures(bundle, mistakes), drawnPictures, mistakes, product);
            mistakes.ThrowIfAny();
          }};
}

}  // namespace

/// The key of the job consists of all sources, and of the keys of the jobs that make assets from them.
Job PlanBundle(const Bundle& bundle, const Content& content, Stores& stores, Mistakes& mistakes) {
  std::vector<Job> partJobs;
  std::string digests;  // of everything that the bundle depends on
  std::map<std::string, const Source*> sourcesByPath;
  for (const Source& source : bundle.sources) {
    // Even a bundle with a faulty source is stored. The key must include this source, so that the bundle is
    // packed again after the source is corrected.
    digests += Digest({source.path, source.file, source.digest});
    mistakes.CollectFrom([&] {
      const FileKind* kind = FindKind(source);
      if (!kind) throw std::runtime_error(source.file + ": unknown type of file");
      const auto [first, isNew] = sourcesByPath.try_emplace(source.path + std::string(kind->ending), &source);
      if (!isNew)
        throw std::runtime_error(source.file + ": same path in the bundle as " + first->second->file +
                                 "; rename one of them");
      CheckEncoding(source);
      if (kind->plan)
        for (Job& job : kind->plan(source, content)) partJobs.push_back(std::move(job));
    });
  }
  for (const Job& job : partJobs) digests += job.key;
  const Job spritesJob = PlanSprites(bundle, stores.parts);
  // An unchanged bundle isn't made again, so it doesn't ask for its sprites. Keep them for the next change.
  stores.bundles.MarkUsed(spritesJob);

  return {Digest({"bundle", digests}), [&bundle, &stores, partJobs, spritesJob](Product& product) {
            Mistakes mistakes;
            std::vector<std::unique_ptr<Engine::BundleFile>> parts(partJobs.size() + 1);
            mistakes.CollectFrom([&] { parts.back() = stores.bundles.GetOrMakeProduct(spritesJob); });
            RunInParallel(partJobs.size(), mistakes,
                          [&](std::size_t i) { parts[i] = stores.parts.GetOrMakeProduct(partJobs[i]); });
            mistakes.ThrowIfAny();
            for (auto& part : parts) product.Add(std::move(part));
            for (const Source& source : bundle.sources)
              if (IsUsedAs(source, Use::Text))
                product.AddBorrowed(source.path, Engine::AssetKind::Text,
                                    std::as_bytes(std::span(source.bytes)), source.file);
          }};
}

}  // namespace Pack
