#include "engine/scene/builder.h"

#include "engine/scene/template.h"

namespace Engine {

namespace {
// Words on an object that place it in its parent's rectangle.
constexpr std::string_view rectangleWords[] = {"at", "size", "inset", "pivot"};

std::string Quoted(std::string_view text) { return '"' + std::string(text) + '"'; }

// Paths of content start at the behaviour's object.
class Paths : public IPaths {
 public:
  Paths(const Tree& tree, int line, SceneObject& from, const std::vector<SceneObject*>& roots)
      : tree(tree), line(line), from(from), roots(roots) {}

  Tracked* Resolve(std::string_view path, std::string_view wanted, Fits fits) override {
    const auto plus = std::min(path.find('+'), path.size());
    const std::string_view named = path.substr(std::min(plus + 1, path.size()));
    SceneObject& at = Walk(path.substr(0, plus));
    if (named.empty() && fits(&at)) return &at;
    Behaviour* found = nullptr;
    for (auto& b : at.Behaviours()) {
      if (!(named.empty() || b->Class().name == named) || !fits(b.get())) continue;
      if (found)
        tree.Fail(line, at.Name() + " has several: say which, as in " + at.Name() + '+' +
                            std::string(b->Class().name));
      found = b.get();
    }
    if (!found) tree.Fail(line, at.Name() + " has no " + std::string(named.empty() ? wanted : named));
    return found;
  }

  std::vector<std::pair<Tracked*, const Operation*>> WhoCan(std::string_view path,
                                                            std::string_view name) override {
    std::vector<std::pair<Tracked*, const Operation*>> all;
    SceneObject& at = Walk(path);
    for (auto& b : at.Behaviours())
      if (auto* operation = b->Class().FindOperation(name)) all.emplace_back(b.get(), operation);
    if (all.empty()) tree.Fail(line, "nobody on " + at.Name() + " answers to " + Quoted(name));
    return all;
  }

 private:
  SceneObject& Walk(std::string_view path) {
    SceneObject* at = &from;
    if (path.starts_with('/') && roots.size() > 1) {  // in a scene, "/Launcher" is one of its objects
      const std::string_view first = path.substr(1, path.find('/', 1) - 1);
      const auto root = std::find_if(roots.begin(), roots.end(), [&](auto* o) { return o->Name() == first; });
      if (root == roots.end()) tree.Fail(line, "no object " + Quoted(first));
      at = *root;
      path.remove_prefix(std::min(first.size() + 2, path.size()));
    }
    at = at->Walk(path);
    if (!path.empty())
      tree.Fail(line, at->Name() + " has no child " + Quoted(path.substr(0, path.find('/'))));
    return *at;
  }
  const Tree& tree;
  int line;
  SceneObject& from;
  const std::vector<SceneObject*>& roots;
};
}  // namespace

std::unique_ptr<SceneObject> Builder::Build(const Tree::Line& line) {
  parts.clear();
  auto object = Make(line.head, line.pairs, line, nullptr);
  FillParts({object.get()});
  return object;
}

std::vector<std::unique_ptr<SceneObject>> Builder::BuildAll(const std::vector<Tree::Line>& lines) {
  parts.clear();
  std::vector<std::unique_ptr<SceneObject>> objects;
  std::vector<SceneObject*> roots;
  for (auto& line : lines)
    roots.push_back(objects.emplace_back(Make(line.head, line.pairs, line, nullptr)).get());
  FillParts(roots);
  return objects;
}

void Builder::FillParts(const std::vector<SceneObject*>& roots) {
  static const std::vector<Tree::Line> none;
  for (auto& p : parts) {
    Paths paths(tree, p.number, p.behaviour->Object(), roots);
    const ReadContext context{tree, p.number, &paths};
    const ClassInfo& info = p.behaviour->Class();
    ReadFields(p.behaviour, info, p.pairs, p.lines ? *p.lines : none, context);
    if (info.changed) info.changed(p.behaviour);
  }
}

std::unique_ptr<SceneObject> Builder::Make(std::string_view name, std::vector<Tree::Pair> pairs,
                                           const Tree::Line& line, SceneObject* parent) {
  if (!IsObjectName(name)) tree.Fail(line.number, "an object's name expected, not " + Quoted(name));
  const auto from = std::find_if(pairs.begin(), pairs.end(), [](auto& p) { return p.key == "from"; });
  const bool copy = from != pairs.end();
  std::unique_ptr<SceneObject> object;
  if (copy) {
    object = Copy(originals(from->value, {tree, line.number, nullptr}));
    pairs.erase(from);
  } else {
    object = std::make_unique<SceneObject>();
  }
  object->SetName(name);
  object->parent = parent;
  Fill(*object, copy, pairs, line);
  return object;
}

// What places an object belongs to its Rect, if it has one; everything else to the object itself.
void Builder::SetOwnField(SceneObject& object, const Tree::Pair& pair, int number) {
  const ClassInfo* rect = FindClass("Rect");
  const bool placing =
      std::find(std::begin(rectangleWords), std::end(rectangleWords), pair.key) != std::end(rectangleWords);
  auto rectOf = [rect](SceneObject& o) -> Behaviour* {
    for (auto& b : o.behaviours)
      if (rect && b->Class().Is(*rect)) return b.get();
    return nullptr;
  };
  Behaviour* own = rectOf(object);
  if (!own && rect && placing) own = &object.Add(*rect);
  const ReadContext context{tree, number, nullptr};
  if (own && own->Class().FindField(pair.key)) {
    ReadFields(own, own->Class(), {pair}, {}, context);
    if (own->Class().changed) own->Class().changed(own);
    return;
  }
  static const ClassInfo& info = ClassOf<SceneObject>();
  ReadFields(&object, info, {pair}, {}, context);
  info.changed(&object);
}

// A copy has its parts already: they are changed, and what is new says so.
void Builder::Fill(SceneObject& object, bool copy, const std::vector<Tree::Pair>& first,
                   const Tree::Line& line) {
  constexpr std::size_t none = ~std::size_t(0);
  std::size_t last = none;  // the part that pairs go to; none: the object itself
  bool below = false;
  if (const ClassInfo* rect = FindClass("Rect"); rect && !copy && object.parent) {
    const auto& above = object.parent->behaviours;
    if (std::any_of(above.begin(), above.end(), [rect](auto& b) { return b->Class().Is(*rect); }))
      object.Add(*rect);
  }
  auto add = [&](std::string_view name, int number, const std::vector<Tree::Line>* lines) {
    const ClassInfo* info = FindClass(name);
    if (!info || !info->make) tree.Fail(number, "no class " + Quoted(name));
    Behaviour* b = nullptr;
    if (copy || name == "Rect")
      for (auto& own : object.behaviours)
        if (own->Class().Is(*info)) {
          b = own.get();
          break;
        }
    parts.push_back({b ? b : &object.Add(*info), number, {}, lines});
    last = parts.size() - 1;
  };
  auto read = [&](const std::vector<Tree::Pair>& pairs, int number) {
    for (auto& pair : pairs) {
      if (!pair.key.empty() && last != none) {
        if (parts[last].number != number) {  // mistakes name their own line
          parts.push_back({parts[last].behaviour, number, {}, nullptr});
          last = parts.size() - 1;
        }
        parts[last].pairs.push_back(pair);
      } else if (!pair.key.empty()) {
        SetOwnField(object, pair, number);
      } else if (pair.value.starts_with('+')) {
        add(pair.value.substr(1), number, nullptr);
      } else if (pair.value == "off" || pair.value == "on") {
        object.activeSelf = pair.value == "on";
      } else {
        tree.Fail(number, "what is " + Quoted(pair.value) + '?');
      }
    }
  };
  read(first, line.number);
  for (auto& child : line.children) {
    if (below && (child.head.empty() || child.head.starts_with('+')))
      tree.Fail(child.number, "this belongs above the children");
    if (child.head.empty()) {
      read(child.pairs, child.number);
    } else if (child.head.starts_with('+')) {
      add(child.head.substr(1), child.number, &child.children);
      read(child.pairs, child.number);
    } else {
      below = true;
      Child(object, copy, child);
    }
  }
}

void Builder::Child(SceneObject& object, bool copy, const Tree::Line& line) {
  std::unique_ptr<SceneObject> made;
  if (line.head == "new") {
    if (line.pairs.empty() || !line.pairs[0].key.empty()) tree.Fail(line.number, "an object's name expected");
    made = Make(line.pairs[0].value, {line.pairs.begin() + 1, line.pairs.end()}, line, &object);
  } else if (copy) {
    std::string_view path = line.head;
    SceneObject* at = object.Walk(path);
    if (!path.empty())
      tree.Fail(line.number, at->Name() + " has no child " + Quoted(path.substr(0, path.find('/'))) +
                                 "; a new one stands after \"new\"");
    return Fill(*at, true, line.pairs, line);
  } else {
    made = Make(line.head, line.pairs, line, &object);
  }
  object.children.push_back(std::move(made));
}

}  // namespace Engine
