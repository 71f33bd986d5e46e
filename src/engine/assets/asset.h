// The base class of pictures, sounds, settings and all other assets, and references to assets.
#pragma once
#include "engine/describe/description.h"

namespace Engine {

class Bundle;

/// Base of all assets, which are reference-counted. Classes of text assets, such as LevelData, only need
/// Describe. Other classes also define this function, which returns null if the bundle lacks the asset:
///   static std::unique_ptr<Resource> FromBundle(Bundle& bundle, std::string_view path);
class Resource : public Tracked {
 public:
  static void Describe(Description<Resource>&) {}
  Resource();
  ~Resource() override;

  /// The last part of the path, or a name that code has set.
  const std::string& Name() const { return name; }
  void SetName(std::string_view value) { name = value; }
  /// The path for Load, such as "Configurations/AdColonyConfig". Empty if the asset has no file.
  const std::string& Path() const { return path; }
  /// Unique among all assets of this run.
  int Number() const { return number; }
  std::string LogName() const override { return path.empty() ? name : path; }

  /// Reads an asset from a line such as "+LevelData …" and the lines below it.
  static std::unique_ptr<Resource> FromLine(const Tree::Line& line, const Tree& tree);

 protected:
  /// Reads the line that names the class, and the lines below it. By default, sets the described fields.
  virtual void ReadLine(const Tree::Line& line, const ReadContext& context);
  /// Called when all fields are read. An exception rejects the asset.
  virtual void AfterRead() {}

 private:
  void CallAfterRead(const Tree::Line& line, const Tree& tree);
  template <class T>
  friend class Asset;
  friend class Bundle;
  friend class Assets;
  void Release() {
    if (--users == 0) delete this;
  }

  std::string name, path;
  int number, users = 0;
  const ClassInfo* info = nullptr;       // null unless the asset was read from text
  std::shared_ptr<Bundle> sourceBundle;  // keeps the bundle in memory, even after Close
};

namespace Detail {
using AssetLoader = std::unique_ptr<Resource> (*)(Bundle&, std::string_view path);
/// Reads a file whose first line is "+Class …". Null if the bundle has no such file.
std::unique_ptr<Resource> ReadTextAsset(Bundle& bundle, std::string_view path);
template <class T>
constexpr AssetLoader LoaderOf() {
  if constexpr (requires { &T::FromBundle; })
    return &T::FromBundle;
  else
    return &ReadTextAsset;
}
/// Thrown when an asset refers to itself, directly or through other assets.
struct CircularReference : std::runtime_error {
  using std::runtime_error::runtime_error;
};
/// Null if no open bundle has the asset.
Resource* FindAsset(std::string_view path, AssetLoader loader);
/// Throws ContentError if no open bundle has the asset.
Resource& RequireAsset(std::string_view path, AssetLoader loader, const ReadContext& context);
/// Reads an asset that has no file of its own, such as "+RainbowBlast shootThree=yes".
Resource& ReadInlineAsset(const std::vector<Tree::Line>& lines, const ReadContext& context);
[[noreturn]] void FailForWrongClass(const Resource& asset, std::string_view wanted,
                                    const ReadContext& context);
void LogWrongClass(const Resource& asset, std::string_view wanted);
}  // namespace Detail

/// A counted reference to an asset. In content, give a field of this type the path of an asset, or write the
/// asset itself below the field (+Class …).
template <class T>
class Asset {
 public:
  Asset() = default;
  Asset(std::nullptr_t) {}
  Asset(T* object) : object(object) { AddUser(); }
  Asset(const Asset& other) : object(other.object) { AddUser(); }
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
    *this = path.empty() ? nullptr : CheckClass(Detail::RequireAsset(path, Detail::LoaderOf<T>(), c), c);
  }
  void ReadLines(const std::vector<Tree::Line>& lines, const ReadContext& c) {
    *this = CheckClass(Detail::ReadInlineAsset(lines, c), c);
  }

 private:
  static Asset CheckClass(Resource& found, const ReadContext& c) {
    const Asset<Resource> owner(&found);  // releases the asset if FailForWrongClass throws
    if (T* asset = dynamic_cast<T*>(&found)) return asset;
    Detail::FailForWrongClass(found, Detail::LastName(Detail::TypeName<T>()), c);
  }
  void AddUser() {
    if (object) ++object->users;
  }
  Resource* object = nullptr;
};

template <std::derived_from<Resource> T, class... A>
Asset<T> MakeAsset(A&&... a) {
  return new T(std::forward<A>(a)...);
}

/// Returns the asset at a path such as "Configurations/AdColonyConfig", always the same object; null when no
/// open bundle has it. Throws ContentError when its text is wrong. The asset stays loaded even if nothing
/// uses it, until Assets::Unload, Assets::FreeUnused or Bundle::Close.
template <class T>
Asset<T> Load(std::string_view path) {
  Resource* found = Detail::FindAsset(path, Detail::LoaderOf<T>());
  T* asset = dynamic_cast<T*>(found);
  if (found && !asset) Detail::LogWrongClass(*found, Detail::LastName(Detail::TypeName<T>()));
  return asset;
}

}  // namespace Engine
