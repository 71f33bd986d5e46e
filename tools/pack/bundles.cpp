#include "pack/bundles.h"

#include <map>
#include <stdexcept>

#include "pack/fonts.h"
#include "pack/pictures.h"
#include "pack/sounds.h"
#include "pack/sprite_pages.h"

namespace Pack {

namespace {

enum class Use {
  Text,     // goes in as it stands
  Picture,  // drawn, and laid on pages with the others
  Made,     // turned into something else, whose products go in
};

/// What becomes of a file, by the end of its name. The first that fits counts.
struct FileKind {
  std::string_view ending;
  Use use;
  std::vector<Job> (*plan)(const Source&, const Content&) = nullptr;
};
constexpr FileKind fileKinds[] = {
    {"/pictures.tree", Use::Picture},
    {".svg", Use::Picture},
    {"/fonts.tree", Use::Made, PlanFonts},
    {".sounds", Use::Text, PlanSounds},  // the game reads the names, too
    {".music", Use::Made, PlanMusic},
    {".tree", Use::Text},
    {".csv", Use::Text},
    {".json", Use::Text},
    {".glsl", Use::Text},
};

const FileKind& KindOf(const Source& source) {
  for (const FileKind& kind : fileKinds)
    if (source.file.ends_with(kind.ending)) return kind;
  throw std::runtime_error(source.file + ": nothing is known to be done with such a file");
}

}  // namespace

Job PlanBundle(const Bundle& bundle, const Content& content, Store& parts, Mistakes& mistakes) {
  std::vector<Job> jobs;
  std::string key;
  std::map<std::string, const Source*> paths;
  for (const Source& source : bundle.sources) {
    mistakes.Try([&] {
      const FileKind& kind = KindOf(source);
      const auto [same, fresh] = paths.try_emplace(source.path + std::string(kind.ending), &source);
      if (!fresh)
        throw std::runtime_error(source.file + ": the bundle gets this from " + same->second->file + " too");
      if (kind.plan)
        for (Job& job : kind.plan(source, content)) jobs.push_back(std::move(job));
      key += Digest({source.path, source.file, source.digest});
    });
  }
  for (const Job& job : jobs) key += job.key;

  return {Digest({"bundle", key}), [&bundle, &parts, jobs](Product& product) {
            Mistakes own;
            std::vector<std::unique_ptr<Engine::BundleFile>> made(jobs.size());
            SideBySide(jobs.size(), own, [&](std::size_t i) { made[i] = parts.Get(jobs[i]); });
            AddSprites(PlanPictures(bundle, own), parts, own, product);
            own.ThrowIfAny();
            for (auto& part : made) product.Add(std::move(part));
            for (const Source& source : bundle.sources)
              if (KindOf(source).use == Use::Text)
                product.AddBorrowed(source.path, Engine::AssetKind::Text,
                                    std::as_bytes(std::span(source.bytes)), source.file);
          }};
}

}  // namespace Pack
