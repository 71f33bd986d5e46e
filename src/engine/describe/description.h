// A class describes itself once, for content, copies, JSON, clips, bound events and the object viewer:
//
//   static void Describe(Engine::Description<ConfirmUI>& d) {
//     d.Base<UIContainer>()
//         .Fields<&ConfirmUI::headlineText, &ConfirmUI::confirmButton>()
//         .Operations<&ConfirmUI::Close>();
//   }
//   …
//   ENGINE_REGISTER(ConfirmUI);          // in the .cpp
#pragma once
#include "engine/describe/json.h"

namespace Engine {

namespace Detail {
struct Nothing {
  void CopyFrom(const Nothing&, const CopyMap&) {}
};
/// Starts the description of a class with that of its base class. Throws unless this is the first of its base
/// classes.
void Inherit(ClassInfo& info, const ClassInfo& base, bool isFirstBase);
/// Replaces any field with the same name, such as an inherited one.
Field& AddField(ClassInfo& info, std::string_view name, const ValueType& type, void* (*at)(void*));
/// Replaces any operation with the same name, such as an inherited one.
void AddOperation(ClassInfo& info, const Operation& operation);
}  // namespace Detail

template <class T>
class Description {
 public:
  explicit Description(ClassInfo& info) : info(info) {}

  /// B must be the first base class of T, so that a cast from T* to B* doesn't change the address.
  template <class B>
  Description& Base() {
    Detail::Inherit(info, ClassOf<B>(),
                    static_cast<B*>(reinterpret_cast<T*>(64)) == reinterpret_cast<B*>(64));
    return *this;
  }
  /// Adding a T to an object first adds an N, if the object has none.
  template <class N>
  Description& Needs() {
    info.needs = &ClassOf<N>();
    return *this;
  }
  /// Fields with the same names in content and JSON as in C++.
  template <auto... M>
  Description& Fields() {
    (AddField<M>(Detail::NameOf<M>()), ...);
    return *this;
  }
  /// Gives a field another name in content and JSON.
  template <auto M>
  Description& Key(std::string_view key) {
    AddField<M>(Detail::NameOf<M>()).key = key;
    return *this;
  }
  /// A field that a function returns, such as static Vec3& Position(SceneObject&).
  template <auto Get>
  Description& Part(std::string_view name) {
    using Member = std::remove_reference_t<decltype(Get(std::declval<T&>()))>;
    info.fields.push_back({name, &TypeOf<Member>(), [](void* o) -> void* { return &Get(*Self(o)); }, name});
    return *this;
  }
  /// Lets a member function read the value of the key `name` in content: void ReadSize(std::string_view,
  /// const ReadContext&). Animation clips don't call this function, but set the field directly.
  template <auto Read>
  Description& ContentReader(std::string_view name) {
    auto found =
        std::find_if(info.fields.begin(), info.fields.end(), [&](auto& f) { return f.name == name; });
    if (found == info.fields.end())
      found = info.fields.insert(found, {name, &TypeOf<Detail::Nothing>(), [](void* o) { return o; }, name});
    found->read = [](void* object, std::string_view text, const ReadContext& c) {
      (Self(object)->*Read)(text, c);
    };
    return *this;
  }
  /// Enumerations that are written to JSON as names instead of numbers.
  template <auto... M>
  Description& Names() {
    ((AddField<M>(Detail::NameOf<M>()).writeJson =
          [](const void* from, Json& to) { WriteNames(*static_cast<const MemberType<M>*>(from), to); }),
     ...);
    return *this;
  }
  /// In content and JSON, the value of this field stands for the whole record.
  template <auto M>
  Description& Value() {
    info.value = AddField<M>(Detail::NameOf<M>());
    return *this;
  }
  /// References that default to a component of the right type on the same object.
  template <auto... M>
  Description& FieldsFromSameObject() {
    (AddField<M>(Detail::NameOf<M>()), ...);
    (info.ownReferences.push_back({Detail::NameOf<M>(), &SetReferenceIfNull<M>}), ...);
    return *this;
  }
  /// Operations take nothing or one value of any field type.
  template <auto... M>
  Description& Operations() {
    (AddOperation<M>(), ...);
    return *this;
  }
  /// Behaviours with a lower order update first. If it is below 0, they update before the physics steps.
  Description& Order(int order) {
    info.order = order;
    return *this;
  }
  /// M is called after content, an animation clip or the object viewer has set the object's fields.
  template <auto M>
  Description& Changed() {
    info.onChanged = [](void* object) { (Self(object)->*M)(); };
    return *this;
  }

 private:
  template <auto M>
  using MemberType = std::remove_reference_t<decltype(std::declval<T&>().*M)>;
  static T* Self(void* object) { return static_cast<T*>(object); }

  template <auto M>
  static bool SetReferenceIfNull(void* object, Tracked* candidate) {
    auto& reference = Self(object)->*M;
    if (!reference) reference = dynamic_cast<std::remove_reference_t<decltype(*reference)>*>(candidate);
    return bool(reference);
  }
  template <auto M>
  Field& AddField(std::string_view name) {
    return Detail::AddField(info, name, TypeOf<MemberType<M>>(),
                            [](void* object) -> void* { return &(Self(object)->*M); });
  }
  template <auto M>
  void AddOperation() {
    Operation operation{Detail::NameOf<M>(), nullptr, nullptr};
    SetCall<M>(operation, M);
    Detail::AddOperation(info, operation);
  }
  template <auto M, class R, class C>
  static void SetCall(Operation& o, R (C::*)()) {
    o.call = [](void* object, const void*) { (Self(object)->*M)(); };
  }
  template <auto M, class R, class C, class A>
  static void SetCall(Operation& o, R (C::*)(A)) {
    using Plain = std::remove_cvref_t<A>;
    using Value = std::conditional_t<std::is_same_v<Plain, std::string_view>, std::string, Plain>;
    o.argument = &TypeOf<Value>();
    o.call = [](void* object, const void* value) { (Self(object)->*M)(*static_cast<const Value*>(value)); };
  }
  ClassInfo& info;
};

template <class T>
ClassInfo& ClassOf() {
  static ClassInfo info;
  static const bool described = [] {
    info.fullName = Detail::TypeName<T>();
    info.name = Detail::LastName(info.fullName);
    Description<T> d(info);
    T::Describe(d);
    if constexpr (std::derived_from<T, Tracked>) {
      if constexpr (std::is_default_constructible_v<T>) info.make = []() -> Tracked* { return new T; };
      if constexpr (requires { typename T::IsBehaviour; }) {
        // If T doesn't override Update, &T::Update has the type None. If the override is private, &T::Update
        // doesn't compile.
        using None = void (T::IsBehaviour::*)();
        info.updates = true, info.lateUpdates = true, info.physicsSteps = true;
        if constexpr (requires { &T::Update; }) info.updates = !std::is_same_v<decltype(&T::Update), None>;
        if constexpr (requires { &T::LateUpdate; })
          info.lateUpdates = !std::is_same_v<decltype(&T::LateUpdate), None>;
        if constexpr (requires { &T::PhysicsStep; })
          info.physicsSteps = !std::is_same_v<decltype(&T::PhysicsStep), None>;
      }
    }
    return true;
  }();
  (void)described;
  return info;
}

/// Lets content use classes by their short names. If a class has the same name as its base, content gets the
/// derived class. Otherwise, a name that is used twice stops the program.
template <class... T>
struct Registered {
  Registered() { (Detail::AddClass(ClassOf<T>()), ...); }
};

}  // namespace Engine

#define ENGINE_PASTE(a, b) a##b
#define ENGINE_JOIN(a, b) ENGINE_PASTE(a, b)
/// Put this in a .cpp, so that content can name the class. Each variable gets a number of its own, as the
/// names would clash when a folder's sources are compiled together.
#define ENGINE_REGISTER(...) static const Engine::Registered<__VA_ARGS__> ENGINE_JOIN(registered, __COUNTER__)
