#include "engine/scene/builder.h"

#include "engine/describe/mistakes.h"
#include "engine/scene/template.h"

namespace Engine {

namespace {
// Keys that place an object in its parent's rectangle.
constexpr std::string_view rectangleKeys[] = {"at", "size", "inset", "pivot"};

std::string Quoted(std::string_view text) { return '"' + std::string(text) + '"'; }

/// Whether the line is about a child object, and not about behaviours or fields.
bool IsChildLine(const Tree::Line& line) { return !line.head.empty() && !line.head.starts_with('+'); }

bool IsObjectName(std::string_view name) {
  return !name.empty() && name != "-" && name.find('/') == name.npos && !name.starts_with('+');
}

Behaviour* FindRect(const SceneObject& object) {
  const ClassInfo* rect = FindClass("Rect");  // by name, as this folder can't include engine/ui
  for (auto& b : object.Behaviours())
    if (rect && b->Class().Is(*rect)) return b.get();
  return nullptr;
}

/// Returns null if there is no such class, or if it can't be added to an object.
const ClassInfo* FindBehaviourClass(std::string_view name) {
  const ClassInfo* info = FindClass(name);
  return info && info->make && info->Is(ClassOf<Behaviour>()) ? info : nullptr;
}

/// Returns the behaviour that "+Class" in content means. In a copy of a template, the object may have it
/// already. A Rect may have been added before content names it.
Behaviour& FindOrAddBehaviour(SceneObject& object, bool isFromTemplate, const ClassInfo& info) {
  if (isFromTemplate || info.name == "Rect")
    for (auto& existing : object.Behaviours())
      if (existing->Class().Is(info)) return *existing;
  return object.Add(info);
}

// Resolves the paths in content, which start at the behaviour's object.
class Paths : public IPaths {
 public:
  using Roots = std::vector<std::unique_ptr<SceneObject>>;
  Paths(SceneObject& from, const Roots* sceneRoots, bool hasMistakes)
      : from(from), sceneRoots(sceneRoots), hasMistakes(hasMistakes) {}

  Tracked* Resolve(std::string_view path, std::string_view wanted, TypeTest isWanted,
                   const ReadContext& c) override {
    const auto plus = std::min(path.find('+'), path.size());  // as in "../Panel+Animator"
    const std::string_view className = path.substr(std::min(plus + 1, path.size()));
    const ClassInfo* info = className.empty() ? nullptr : FindClass(className);
    if (!className.empty() && !info) c.Fail("unknown class " + Quoted(className));
    SceneObject& object = FollowPath(path.substr(0, plus), c);
    if (!info && isWanted(&object)) return &object;
    Behaviour* found = nullptr;
    for (auto& b : object.Behaviours()) {
      if ((info && !b->Class().Is(*info)) || !isWanted(b.get())) continue;
      if (found)
        c.Fail(object.Name() + " has several matching components: choose one, as in " + object.Name() + '+' +
               std::string(b->Class().name));
      found = b.get();
    }
    if (!found)
      FailMissing(c, object.Name() + " has no " + std::string(className.empty() ? wanted : className));
    return found;
  }

  std::vector<std::pair<Tracked*, const Operation*>> FindOperations(std::string_view path,
                                                                    std::string_view name,
                                                                    const ReadContext& c) override {
    std::vector<std::pair<Tracked*, const Operation*>> found;
    SceneObject& object = FollowPath(path, c);
    for (auto& b : object.Behaviours())
      if (auto* operation = b->Class().FindOperation(name)) found.emplace_back(b.get(), operation);
    if (found.empty()) FailMissing(c, object.Name() + " has no operation " + Quoted(name));
    return found;
  }

 private:
  SceneObject& FollowPath(std::string_view path, const ReadContext& c) {
    SceneObject* object = &from;
    if (sceneRoots && path.starts_with('/')) {  // "/Launcher" is an object of the scene
      const std::string_view rootName = path.substr(1, path.find('/', 1) - 1);
      const auto root = std::find_if(sceneRoots->begin(), sceneRoots->end(),
                                     [&](auto& o) { return o->Name() == rootName; });
      if (root == sceneRoots->end()) FailMissing(c, "the scene has no top object " + Quoted(rootName));
      object = root->get();
      path.remove_prefix(std::min(rootName.size() + 2, path.size()));
    }
    object = object->FollowPath(path);  // leaves in `path` what doesn't exist
    if (!path.empty())
      FailMissing(c, object->Name() + " has no child " + Quoted(path.substr(0, path.find('/'))));
    return *object;
  }
  [[noreturn]] void FailMissing(const ReadContext& c, std::string_view what) const {
    if (hasMistakes) throw ContentError("");  // reports nothing, as an earlier mistake may be the reason
    c.Fail(what);
  }

  SceneObject& from;
  const Roots* sceneRoots;  // null for a template
  bool hasMistakes;
};
}  // namespace

void Builder::MakeRoot(const Tree::Line& line) {
  const auto oldCount = static_cast<std::ptrdiff_t>(behaviours.size());
  try {
    roots.push_back(MakeObject(line.head, line.pairs, line, /*parent=*/nullptr));
  } catch (...) {
    behaviours.erase(behaviours.begin() + oldCount, behaviours.end());  // of the object that failed
    throw;
  }
}

/// Sets references that content hasn't set. They refer to the first behaviour of the right type on the same
/// object.
static void SetDefaultReferences(Behaviour& behaviour) {
  for (const OwnReference& reference : behaviour.Class().ownReferences)
    for (const auto& candidate : behaviour.Object().Behaviours()) {
      const bool isSet = reference.setIfNull(&behaviour, candidate.get());  // false if the type is wrong
      if (isSet) break;
    }
}

bool Builder::SetFieldsOfNextBehaviour() {
  if (filledCount == behaviours.size()) return false;
  const BehaviourContent& next = behaviours[filledCount];
  const ClassInfo& info = next.behaviour->Class();
  // Finds the objects that fields refer to.
  Paths paths(/*from=*/next.behaviour->Object(), isScene ? &roots : nullptr, hasMistakes);
  const ReadContext context{tree, next.lines[0].number, &paths};
  ReadFields(next.behaviour, info, /*pairs=*/{}, next.lines, context);
  SetDefaultReferences(*next.behaviour);
  if (info.onChanged) info.onChanged(next.behaviour);
  ++filledCount;
  return true;
}

void Builder::SetFieldsOfAllBehaviours() {
  while (SetFieldsOfNextBehaviour()) {}
}

/// Runs `call`, which reads a part of the content. If all mistakes are to be listed (see Mistakes), a
/// mistake in `call` is stored, and the caller reads on. Otherwise it is thrown.
template <class F>
void Builder::CollectMistakes(F&& call) {
  Mistakes::CollectOrThrow([&] {
    try {
      call();
    } catch (const ContentError&) {
      hasMistakes = true;
      throw;
    }
  });
}

std::unique_ptr<SceneObject> BuildTemplate(const Tree& tree) {
  Require(tree.Lines().size() == 1, "a template must have exactly one root");
  Builder builder(tree, /*isScene=*/false);
  builder.MakeRoot(tree.Lines()[0]);
  builder.SetFieldsOfAllBehaviours();
  return std::move(builder.TakeRoots()[0]);
}

std::unique_ptr<SceneObject> Builder::MakeObject(std::string_view name, std::vector<Tree::Pair> pairs,
                                                 const Tree::Line& line, SceneObject* parent) {
  if (!IsObjectName(name)) tree.Fail(line.number, "expected an object name, got " + Quoted(name));
  const auto from = std::find_if(pairs.begin(), pairs.end(), [](auto& p) { return p.key == "from"; });
  std::unique_ptr<SceneObject> object;
  if (from != pairs.end()) {
    CollectMistakes([&] {
      Asset<ObjectTree> original;
      original.Read(from->value, {tree, line.number, nullptr});
      if (!original) tree.Fail(line.number, "from= needs a path");
      object = Copy(original->Root());
    });
    pairs.erase(from);
  }
  const bool isFromTemplate = object != nullptr;
  if (!isFromTemplate) object = std::make_unique<SceneObject>();
  object->SetName(name);
  object->parent = parent;
  if (!isFromTemplate && parent && FindRect(*parent)) object->Add(*FindClass("Rect"));
  ReadObject(*object, isFromTemplate, pairs, line);
  return object;
}

// Sets the field `pair.key` of the object's Rect or of the object itself. Adds a missing Rect if the key
// needs one.
void Builder::SetObjectField(SceneObject& object, const Tree::Pair& pair, int lineNumber) {
  const bool needsRect =
      std::find(std::begin(rectangleKeys), std::end(rectangleKeys), pair.key) != std::end(rectangleKeys);
  Behaviour* rect = FindRect(object);
  // Finds the class Rect by its name, as this folder can't include engine/ui.
  if (!rect && needsRect && FindClass("Rect")) rect = &object.Add(*FindClass("Rect"));
  const bool isRectField = rect && rect->Class().FindField(pair.key);
  const ClassInfo& info = isRectField ? rect->Class() : ClassOf<SceneObject>();
  void* fieldOwner = isRectField ? static_cast<void*>(rect) : &object;
  ReadFields(fieldOwner, info, {pair}, /*lines=*/{}, {tree, lineNumber, /*paths=*/nullptr});
  if (info.onChanged) info.onChanged(fieldOwner);
}

// What the next words in the content file belong to: an object, or one of its behaviours.
struct Builder::Target {
  SceneObject& object;
  bool isFromTemplate;                            // see ReadObject()
  BehaviourContent* behaviourContent = nullptr;   // null: the words belong to the object itself
  const ClassInfo* lastBehaviourClass = nullptr;  // for an error message of CheckChildLine
  bool isUnknownClass = false;  // the behaviour's class doesn't exist, so its fields are skipped
  std::vector<std::string_view> keysSoFar = {};  // fields of the object that are set already

  /// Returns the behaviour's copy of this line, which holds only words that belong to the behaviour.
  Tree::Line& LineOfBehaviour(int lineNumber) const {
    auto& lines = behaviourContent->lines;
    if (lines.back().number != lineNumber) lines.push_back({lineNumber, {}, {}, {}});
    return lines.back();
  }
};

// Reads fields, behaviours and children of an object. If it was copied from a template, its lines change
// existing children, and only a line that begins with "new" adds a child.
void Builder::ReadObject(SceneObject& object, bool isFromTemplate, const std::vector<Tree::Pair>& pairs,
                         const Tree::Line& line) {
  Target target{object, isFromTemplate};
  for (auto& pair : pairs) CollectMistakes([&] { ReadWord(target, pair, line.number); });
  const auto firstChild = std::ranges::find_if(line.children, IsChildLine);
  for (auto inner = line.children.begin(); inner != firstChild; ++inner)
    ReadLineAboveChildren(target, *inner);
  for (auto inner = firstChild; inner != line.children.end(); ++inner)
    CollectMistakes([&] {
      CheckChildLine(target, *inner);
      ReadChild(object, isFromTemplate, *inner);
    });
}

// Reads a line with fields, or one that begins with "+Class". Lines below it belong to the same behaviour.
void Builder::ReadLineAboveChildren(Target& target, const Tree::Line& line) {
  if (!line.head.empty()) CollectMistakes([&] { ReadWord(target, {{}, line.head}, line.number); });
  for (auto& pair : line.pairs) CollectMistakes([&] { ReadWord(target, pair, line.number); });
  if (line.children.empty() || target.isUnknownClass) return;
  if (!target.behaviourContent) tree.Fail(line.children[0].number, "wrong indent");
  target.LineOfBehaviour(line.number).children = line.children;
}

void Builder::CheckChildLine(const Target& target, const Tree::Line& line) const {
  if (!IsChildLine(line)) tree.Fail(line.number, "components and fields must be above the child objects");
  const ClassInfo* lastClass = target.lastBehaviourClass;
  if (lastClass && lastClass->FindField(line.head))
    tree.Fail(line.number, Quoted(line.head) + " is a field: write it below a line that begins with +" +
                               std::string(lastClass->name));
}

// Reads "+Class", "key=value", "on" or "off".
void Builder::ReadWord(Target& target, const Tree::Pair& pair, int lineNumber) {
  const bool isField = !pair.key.empty();
  const std::string_view word = pair.value;
  if (!isField && word.starts_with('+'))
    return BeginBehaviour(target, /*className=*/word.substr(1), lineNumber);
  if (target.isUnknownClass) return;  // skips all words after the name of a class that doesn't exist
  if (isField) return ReadField(target, pair, lineNumber);
  if (word != "off" && word != "on") tree.Fail(lineNumber, "unknown keyword " + Quoted(word));
  target.object.activeSelf = word == "on";
}

// Reads "key=value", a field of the object or, after "+Class", of its behaviour of this class.
void Builder::ReadField(Target& target, const Tree::Pair& pair, int lineNumber) {
  // A behaviour's fields are only stored here. SetFieldsOfNextBehaviour sets them later, and finds
  // duplicates.
  if (target.behaviourContent)
    target.LineOfBehaviour(lineNumber).pairs.push_back(pair);
  else
    ReadObjectField(target, pair, lineNumber);
}

void Builder::ReadObjectField(Target& target, const Tree::Pair& pair, int lineNumber) {
  if (std::ranges::find(target.keysSoFar, pair.key) != target.keysSoFar.end())
    tree.Fail(lineNumber, "duplicate field " + Quoted(pair.key));
  target.keysSoFar.push_back(pair.key);
  SetObjectField(target.object, pair, lineNumber);
}

// Called for "+Class". The fields that follow belong to the object's behaviour of this class.
void Builder::BeginBehaviour(Target& target, std::string_view className, int lineNumber) {
  const ClassInfo* info = FindBehaviourClass(className);
  target.isUnknownClass = !info;
  // The caller may catch this error and read on, to find more mistakes. It then skips the fields that follow.
  if (!info)
    tree.Fail(lineNumber,
              "unknown component " + Quoted(className) + ": misspelt, or missing in ENGINE_REGISTER");
  Behaviour& behaviour = FindOrAddBehaviour(target.object, target.isFromTemplate, *info);
  target.behaviourContent = &AddBehaviourContent(behaviour, lineNumber);
  target.lastBehaviourClass = &behaviour.Class();
}

// Adds an entry in which ReadField collects the behaviour's fields. The result is valid until the next call.
Builder::BehaviourContent& Builder::AddBehaviourContent(Behaviour& behaviour, int lineNumber) {
  const Tree::Line firstLine{lineNumber, {}, {}, {}};
  behaviours.push_back({&behaviour, {firstLine}});
  return behaviours.back();
}

// Reads a line about a child of `object`. Adds the child, or changes a child that was copied from a template.
void Builder::ReadChild(SceneObject& object, bool isFromTemplate, const Tree::Line& line) {
  if (line.head == "new") {
    if (line.pairs.empty() || !line.pairs[0].key.empty())
      tree.Fail(line.number, "expected an object name after \"new\"");
    object.children.push_back(
        MakeObject(line.pairs[0].value, {line.pairs.begin() + 1, line.pairs.end()}, line, &object));
  } else if (isFromTemplate) {
    std::string_view path = line.head;
    SceneObject* child = object.FollowPath(path);  // leaves in `path` what doesn't exist
    if (!path.empty())
      tree.Fail(line.number, child->Name() + " has no child " + Quoted(path.substr(0, path.find('/'))) +
                                 "; to add a child, begin the line with \"new\"");
    ReadObject(*child, isFromTemplate, line.pairs, line);
  } else {
    object.children.push_back(MakeObject(line.head, line.pairs, line, &object));
  }
}

}  // namespace Engine
