// Assets: settings, pictures, sounds, machines, templates.
#pragma once
#include "engine/describe/description.h"

namespace Engine {

class Bundle;

/// Base of all assets. Counted: each goes with its last user. Those written in content text (+LevelData …)
/// describe themselves and need nothing else; others say how they come out of a bundle, in
///   static std::unique_ptr<Resource> FromBundle(Bundle& bundle, std::string_view path);    // none: not
///   there
class Resource : public Tracked {
 public:
  static void Describe(Description<Resource>&) {}
  Resource();
  ~Resource() override;

  /// The last part of the path; what is made in code may be given one.
  const std::string& Name() const { return name; }
  void SetName(std::string_view value) { name = value; }
  /// As it is loaded: "Configurations/AdColonyConfig". Empty when it was made in code.
  const std::string& Path() const { return path; }
  /// Unique in a run.
  int Number() const { return number; }
  std::string Where() const override { return path.empty() ? name : path; }

  /// "+LevelData …", as it stands in a file of its own or below the field that holds it.
  static std::unique_ptr<Resource> FromLine(const Tree::Line& line, const Tree& tree);

 protected:
  /// From the line that names the class, with what stands below it; by default the described fields.
  virtual void ReadLine(const Tree::Line& line, const ReadContext& context);
  /// After all fields are read and before the asset is handed out. An exception refuses the asset.
  virtual void AfterRead() {}

 private:
  template <class T>
  friend class Asset;
  friend class Bundle;
  friend class Assets;
  void Release() {
    if (--users == 0) delete this;
  }

  std::string name, path;
  int number, users = 0;
  const ClassInfo* info = nullptr;  // of those written in text
  std::shared_ptr<Bundle> home;     // may be closed before its last asset goes
};

namespace Detail {
using AssetMaker = std::unique_ptr<Resource> (*)(Bundle&, std::string_view path);
std::unique_ptr<Resource> ReadTextAsset(Bundle& bundle, std::string_view path);
template <class T>
constexpr AssetMaker MakerOf() {
  if constexpr (requires { &T::FromBundle; })
    return &T::FromBundle;
  else
    return &ReadTextAsset;
}
struct NeedsItself : std::runtime_error {
  using std::runtime_error::runtime_error;
};
/// None when no open bundle has it.
Resource* FindAsset(std::string_view path, AssetMaker maker);
/// Throws ContentError when there is none.
Resource& NeedAsset(std::string_view path, AssetMaker maker, const ReadContext& context);
/// "+RainbowBlast shootThree=yes": an asset that has no file of its own.
Resource& ReadOwnAsset(const std::vector<Tree::Line>& lines, const ReadContext& context);
[[noreturn]] void WrongAsset(const Resource& came, std::string_view wanted, const ReadContext& context);
void LogWrongAsset(const Resource& came, std::string_view wanted);
}  // namespace Detail

/// A counted reference to an asset; as a field of content it holds a path, or lines that begin with +Class.
template <class T>
class Asset {
 public:
  Asset() = default;
  Asset(std::nullptr_t) {}
  Asset(T* object) : object(object) { Hold(); }
  Asset(const Asset& other) : object(other.object) { Hold(); }
  Asset(Asset&& other) noexcept : object(std::exchange(other.object, nullptr)) {}
  template <class U>
  requires std::convertible_to<U*, T*> Asset(const Asset<U>& other) : Asset(other.Get()) {}
  ~Asset() {
    if (object) object->Release();
  }
  Asset& operator=(Asset other) noexcept {
    std::swap(object, other.object);
    return *this;
  }

  T* Get() const { return static_cast<T*>(object); }
  explicit operator bool() const { return object != nullptr; }
  T* operator->() const {
    if (!object) throw MissingObject(typeid(T));
    return Get();
  }
  T& operator*() const { return *operator->(); }
  friend bool operator==(const Asset& a, const Asset& b) { return a.object == b.object; }

  void Read(std::string_view path, const ReadContext& c) {
    *this = path.empty() ? nullptr : Fitting(Detail::NeedAsset(path, Detail::MakerOf<T>(), c), c);
  }
  void ReadLines(const std::vector<Tree::Line>& lines, const ReadContext& c) {
    *this = Fitting(Detail::ReadOwnAsset(lines, c), c);
  }

 private:
  static Asset Fitting(Resource& found, const ReadContext& c) {
    const Asset<Resource> user(&found);  // an unwanted one goes again
    if (T* fitting = dynamic_cast<T*>(&found)) return fitting;
    Detail::WrongAsset(found, Detail::LastName(Detail::TypeName<T>()), c);
  }
  void Hold() {
    if (object) ++object->users;
  }
  Resource* object = nullptr;
};

/// An asset that no file describes.
template <std::derived_from<Resource> T, class... A>
Asset<T> MakeAsset(A&&... a) {
  return new T(std::forward<A>(a)...);
}

/// Looks into all open bundles; "Configurations/AdColonyConfig" always gives the same object. None when
/// nothing is there. Throws ContentError when its text is wrong. The loader keeps it until Unload or
/// Assets::Trim.
template <class T>
Asset<T> Load(std::string_view path) {
  Resource* found = Detail::FindAsset(path, Detail::MakerOf<T>());
  T* fitting = dynamic_cast<T*>(found);
  if (found && !fitting) Detail::LogWrongAsset(*found, Detail::LastName(Detail::TypeName<T>()));
  return fitting;
}

}  // namespace Engine
