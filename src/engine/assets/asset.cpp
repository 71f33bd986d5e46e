#include "engine/assets/asset.h"

#include "engine/assets/bundle.h"
#include "engine/base/log.h"
#include "engine/describe/mistakes.h"

namespace Engine {

ENGINE_REGISTER(Resource);

Resource::Resource() {
  static int last = 0;
  number = ++last;
}

Resource::~Resource() {
  if (sourceBundle) sourceBundle->Forget(*this);
}

void Resource::ReadLine(const Tree::Line& line, const ReadContext& context) {
  ReadFields(this, *info, line.pairs, line.children, context);
}

Resource& Detail::ReadInlineAsset(const std::vector<Tree::Line>& lines, const ReadContext& context) {
  const int number = lines.empty() ? context.line : lines[0].number;
  if (lines.size() != 1 || !lines[0].head.starts_with('+'))
    context.tree.Fail(number, "expected one line that begins with +Class");
  return *Resource::FromLine(lines[0], context.tree).release();
}

/// Throws ContentError if there is no asset class of this name.
static const ClassInfo& RequireAssetClass(std::string_view className, int line, const Tree& tree) {
  const ClassInfo* info = FindClass(className);
  const bool isAssetClass = info && info->make && info->Is(ClassOf<Resource>());
  if (!isAssetClass) tree.Fail(line, "unknown asset class \"" + std::string(className) + '"');
  return *info;
}

std::unique_ptr<Resource> Resource::FromLine(const Tree::Line& line, const Tree& tree) {
  const std::string_view className = line.head.substr(1);  // without the +
  const ClassInfo& info = RequireAssetClass(className, line.number, tree);
  std::unique_ptr<Resource> asset(static_cast<Resource*>(info.make()));
  asset->info = &info;
  asset->name = className;
  // A check of content collects all mistakes, so ReadLine goes on after the first. Otherwise, it throws.
  const std::size_t oldMistakeCount = Mistakes::Count();
  asset->ReadLine(line, {tree, line.number});
  const bool hasCorrectFields = Mistakes::Count() == oldMistakeCount;
  if (hasCorrectFields) Mistakes::CollectOrThrow([&] { asset->CallAfterRead(line, tree); });
  return asset;
}

/// Adds the file and line to an exception from AfterRead.
void Resource::CallAfterRead(const Tree::Line& line, const Tree& tree) {
  try {
    AfterRead();
  } catch (const ContentError&) {
    throw;  // already names the file and line
  } catch (const std::exception& e) {
    tree.Fail(line.number, e.what());
  }
}

std::unique_ptr<Resource> Detail::ReadTextAsset(Bundle& bundle, std::string_view path) {
  const BundleEntry* entry = bundle.Text(path);
  if (!entry) return nullptr;
  const Tree tree(std::string(entry->source), std::string(entry->Text()));
  if (tree.Lines().empty() || !tree.Lines()[0].head.starts_with('+'))
    return nullptr;  // the file is a template or a scene, not an asset
  if (tree.Lines().size() > 1) tree.Fail(tree.Lines()[1].number, "expected only one asset in this file");
  return Resource::FromLine(tree.Lines()[0], tree);
}

Resource& Detail::RequireAsset(std::string_view path, AssetLoader loader, const ReadContext& context) {
  try {
    if (Resource* found = FindAsset(path, loader)) return *found;
  } catch (const CircularReference& e) {  // the asset refers to itself, directly or through others
    context.Fail(e.what());
  }
  context.Fail("there is no picture or file \"" + std::string(path) + '"');
}

void Detail::FailForWrongClass(const Resource& asset, std::string_view className,
                               const ReadContext& context) {
  context.Fail(asset.LogName() + " is not of the class " + std::string(className));
}

void Detail::LogWrongClass(const Resource& asset, std::string_view className) {
  Log::Error(asset.LogName() + " is not of the class " + std::string(className));
}

}  // namespace Engine
