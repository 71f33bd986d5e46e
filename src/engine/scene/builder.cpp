#include "engine/scene/builder.h"

#include "engine/describe/mistakes.h"
#include "engine/scene/template.h"

namespace Engine {

namespace {
// Keys that place an object in its parent's rectangle.
constexpr std::string_view rectangleWords[] = {"at", "size", "inset", "pivot"};

std::string Quoted(std::string_view text) { return '"' + std::string(text) + '"'; }

bool IsObjectName(std::string_view name) {
  return !name.empty() && name != "-" && name.find('/') == name.npos && !name.starts_with('+');
}

Behaviour* FindRect(const SceneObject& object) {
  const ClassInfo* rect = FindClass("Rect");  // by name, as this folder can't include engine/ui
  for (auto& b : object.Behaviours())
    if (rect && b->Class().Is(*rect)) return b.get();
  return nullptr;
}

// Resolves the paths in content, which start at the behaviour's object.
class Paths : public IPaths {
 public:
  using Roots = std::vector<std::unique_ptr<SceneObject>>;
  /// If `damaged` is true, missing objects are not reported, as an earlier mistake may be the reason.
  Paths(SceneObject& from, const Roots* scene, bool damaged) : from(from), scene(scene), damaged(damaged) {}

  Tracked* Resolve(std::string_view path, std::string_view wanted, Fits fits, const ReadContext& c) override {
    const auto plus = std::min(path.find('+'), path.size());
    const std::string_view named = path.substr(std::min(plus + 1, path.size()));
    const ClassInfo* only = named.empty() ? nullptr : FindClass(named);
    if (!named.empty() && !only) c.Fail("unknown class " + Quoted(named));
    SceneObject& at = FollowPath(path.substr(0, plus), c);
    if (!only && fits(&at)) return &at;
    Behaviour* found = nullptr;
    for (auto& b : at.Behaviours()) {
      if ((only && !b->Class().Is(*only)) || !fits(b.get())) continue;
      if (found)
        c.Fail(at.Name() + " has several matching components: choose one, as in " + at.Name() + '+' +
               std::string(b->Class().name));
      found = b.get();
    }
    if (!found) Missing(c, at.Name() + " has no " + std::string(named.empty() ? wanted : named));
    return found;
  }

  std::vector<std::pair<Tracked*, const Operation*>> WhoCan(std::string_view path, std::string_view name,
                                                            const ReadContext& c) override {
    std::vector<std::pair<Tracked*, const Operation*>> all;
    SceneObject& at = FollowPath(path, c);
    for (auto& b : at.Behaviours())
      if (auto* operation = b->Class().FindOperation(name)) all.emplace_back(b.get(), operation);
    if (all.empty()) Missing(c, at.Name() + " has no operation " + Quoted(name));
    return all;
  }

 private:
  SceneObject& FollowPath(std::string_view path, const ReadContext& c) {
    SceneObject* at = &from;
    if (scene && path.starts_with('/')) {  // "/Launcher" is an object of the scene
      const std::string_view first = path.substr(1, path.find('/', 1) - 1);
      const auto root =
          std::find_if(scene->begin(), scene->end(), [&](auto& o) { return o->Name() == first; });
      if (root == scene->end()) Missing(c, "the scene has no top object " + Quoted(first));
      at = root->get();
      path.remove_prefix(std::min(first.size() + 2, path.size()));
    }
    at = at->FollowPath(path);
    if (!path.empty()) Missing(c, at->Name() + " has no child " + Quoted(path.substr(0, path.find('/'))));
    return *at;
  }
  [[noreturn]] void Missing(const ReadContext& c, std::string_view what) const {
    if (damaged) throw ContentError("");
    c.Fail(what);
  }

  SceneObject& from;
  const Roots* scene;
  bool damaged;
};
}  // namespace

void Builder::Make(const Tree::Line& line) {
  const auto before = static_cast<std::ptrdiff_t>(parts.size());
  try {
    roots.push_back(Make(line.head, line.pairs, line, nullptr));
  } catch (...) {
    parts.erase(parts.begin() + before, parts.end());
    throw;
  }
}

bool Builder::FillNext() {
  if (filled == parts.size()) return false;
  const Part& part = parts[filled];
  const ClassInfo& info = part.behaviour->Class();
  SceneObject& object = part.behaviour->Object();
  Paths paths(object, isScene ? &roots : nullptr, damaged);
  ReadFields(part.behaviour, info, {}, part.lines, {tree, part.lines[0].number, &paths});
  for (auto& own : info.own)
    for (auto& b : object.behaviours)
      if (own.take(part.behaviour, b.get())) break;
  if (info.changed) info.changed(part.behaviour);
  ++filled;
  return true;
}

/// Runs `call`. While mistakes are being collected, a mistake in `call` doesn't stop the caller.
template <class F>
void Builder::Try(F&& call) {
  Mistakes::Try([&] {
    try {
      call();
    } catch (const ContentError&) {
      damaged = true;
      throw;
    }
  });
}

std::unique_ptr<SceneObject> BuildTemplate(const Tree& tree) {
  Builder builder(tree, false);
  for (auto& line : tree.Lines()) builder.Make(line);
  while (builder.FillNext()) {}
  auto roots = builder.Take();
  Require(roots.size() == 1, "a template must have exactly one root");
  return std::move(roots[0]);
}

std::unique_ptr<SceneObject> Builder::Make(std::string_view name, std::vector<Tree::Pair> pairs,
                                           const Tree::Line& line, SceneObject* parent) {
  if (!IsObjectName(name)) tree.Fail(line.number, "expected an object name, got " + Quoted(name));
  const auto from = std::find_if(pairs.begin(), pairs.end(), [](auto& p) { return p.key == "from"; });
  std::unique_ptr<SceneObject> object;
  if (from != pairs.end()) {
    Try([&] {
      Asset<ObjectTree> original;
      original.Read(from->value, {tree, line.number, nullptr});
      if (!original) tree.Fail(line.number, "from= needs a path");
      object = Copy(original->Root());
    });
    pairs.erase(from);
  }
  const bool copy = object != nullptr;
  if (!copy) object = std::make_unique<SceneObject>();
  object->SetName(name);
  object->parent = parent;
  if (!copy && parent && FindRect(*parent)) object->Add(*FindClass("Rect"));
  Change(*object, copy, pairs, line);
  return object;
}

// Sets the field `pair.key` of the object's Rect or of the object itself. Adds a missing Rect if the key
// needs one.
void Builder::SetOwnField(SceneObject& object, const Tree::Pair& pair, int number) {
  const bool placing =
      std::find(std::begin(rectangleWords), std::end(rectangleWords), pair.key) != std::end(rectangleWords);
  Behaviour* rect = FindRect(object);
  if (!rect && placing && FindClass("Rect")) rect = &object.Add(*FindClass("Rect"));
  const ReadContext context{tree, number, nullptr};
  const bool takes = rect && rect->Class().FindField(pair.key);
  const ClassInfo& info = takes ? rect->Class() : ClassOf<SceneObject>();
  void* to = takes ? static_cast<void*>(rect) : &object;
  ReadFields(to, info, {pair}, {}, context);
  if (info.changed) info.changed(to);
}

// What the next words in the content file belong to: an object, or one of its behaviours.
struct Builder::Focus {
  SceneObject& object;
  // Whether the object was copied from a template. In the content file, the lines below the object then
  // change its existing children. Only a line that begins with "new" adds a child.
  bool copy;
  Part* part = nullptr;                    // null: the object itself
  const ClassInfo* info = nullptr;         // of the part
  bool unknown = false;                    // the part's class doesn't exist, so its values are skipped
  std::vector<std::string_view> own = {};  // fields of the object that are set already

  Tree::Line& Line(int number) const {
    if (part->lines.back().number != number) part->lines.push_back({number, {}, {}, {}});
    return part->lines.back();
  }
};

void Builder::Change(SceneObject& object, bool copy, const std::vector<Tree::Pair>& pairs,
                     const Tree::Line& line) {
  Focus focus{object, copy};
  for (auto& pair : pairs) Try([&] { Say(focus, pair, line.number); });
  bool children = false;
  for (auto& below : line.children) {
    const bool part = below.head.starts_with('+');
    children |= !part && !below.head.empty();
    if (children) {
      Try([&] {
        if (part || below.head.empty())
          tree.Fail(below.number, "components and fields must be above the child objects");
        if (focus.info && focus.info->FindField(below.head))
          tree.Fail(below.number, Quoted(below.head) +
                                      " is a field: write it below a line that begins with +" +
                                      std::string(focus.info->name));
        Child(object, copy, below);
      });
      continue;
    }
    if (part) Try([&] { Say(focus, {{}, below.head}, below.number); });
    for (auto& pair : below.pairs) Try([&] { Say(focus, pair, below.number); });
    if (below.children.empty() || focus.unknown) continue;
    if (!focus.part) tree.Fail(below.children[0].number, "wrong indent");
    focus.Line(below.number).children = below.children;
  }
}

void Builder::Say(Focus& focus, const Tree::Pair& pair, int number) {
  if (pair.key.empty() && pair.value.starts_with('+')) {
    focus.unknown = true;
    Behaviour& behaviour = Named(focus.object, focus.copy, pair.value.substr(1), number);
    focus.part = &parts.emplace_back(Part{&behaviour, {{number, {}, {}, {}}}});
    focus.info = &behaviour.Class();
    focus.unknown = false;
  } else if (focus.unknown) {
    return;
  } else if (pair.key.empty()) {
    if (pair.value != "off" && pair.value != "on") tree.Fail(number, "unknown keyword " + Quoted(pair.value));
    focus.object.activeSelf = pair.value == "on";
  } else if (focus.part) {
    focus.Line(number).pairs.push_back(pair);
  } else {
    if (std::find(focus.own.begin(), focus.own.end(), pair.key) != focus.own.end())
      tree.Fail(number, "duplicate field " + Quoted(pair.key));
    focus.own.push_back(pair.key);
    SetOwnField(focus.object, pair, number);
  }
}

// Finds or adds the behaviour for "+Class" in content.
Behaviour& Builder::Named(SceneObject& object, bool copy, std::string_view name, int number) {
  const ClassInfo* info = FindClass(name);
  if (!info || !info->make || !info->Is(ClassOf<Behaviour>()))
    tree.Fail(number, "unknown component " + Quoted(name) + ": misspelt, or missing in ENGINE_REGISTER");
  if (copy || name == "Rect")
    for (auto& own : object.behaviours)
      if (own->Class().Is(*info)) return *own;
  return object.Add(*info);
}

void Builder::Child(SceneObject& object, bool copy, const Tree::Line& line) {
  if (line.head == "new") {
    if (line.pairs.empty() || !line.pairs[0].key.empty())
      tree.Fail(line.number, "expected an object name after \"new\"");
    object.children.push_back(
        Make(line.pairs[0].value, {line.pairs.begin() + 1, line.pairs.end()}, line, &object));
  } else if (copy) {
    std::string_view path = line.head;
    SceneObject* at = object.FollowPath(path);
    if (!path.empty())
      tree.Fail(line.number, at->Name() + " has no child " + Quoted(path.substr(0, path.find('/'))) +
                                 "; to add a child, begin the line with \"new\"");
    Change(*at, true, line.pairs, line);
  } else {
    object.children.push_back(Make(line.head, line.pairs, line, &object));
  }
}

}  // namespace Engine
