#define BACKWARD_HAS_DW 1
#include "engine/base/stack.h"

#include <cxxabi.h>
#include <dlfcn.h>
#include <execinfo.h>
#include <backward.hpp>
#include <cstdlib>

#include <sstream>

static thread_local Engine::Stack thrown;

// Stands before the one of the C++ library and hands on to it. (The name is set here, since g++ and clang
// declare it apart.)
using Throw = void (*)(void* object, void* type, void (*destroy)(void*));
extern "C" [[noreturn]] void KeepStackOfThrow(void* object, void* type,
                                              void (*destroy)(void*)) __asm__("__cxa_throw");
extern "C" void KeepStackOfThrow(void* object, void* type, void (*destroy)(void*)) {
  thrown = Engine::StackHere();
  static const auto next = reinterpret_cast<Throw>(dlsym(RTLD_NEXT, "__cxa_throw"));
  next(object, type, destroy);
  __builtin_unreachable();
}

namespace Engine {

[[gnu::noinline]] std::string FullNameOf(const std::type_info& type) {
  char* demangled = abi::__cxa_demangle(type.name(), nullptr, nullptr, nullptr);
  const std::string name = demangled ? demangled : type.name();
  std::free(demangled);
  return name;
}

Stack StackHere() {
  Stack s;
  s.count = backtrace(s.frames.data(), static_cast<int>(s.frames.size()));
  // the call, not what follows it
  for (int i = 0; i < s.count; ++i) s.frames[i] = static_cast<char*>(s.frames[i]) - 1;
  return s;
}

const Stack& StackOfThrow() { return thrown; }

void ReportCrashes() { static backward::SignalHandling handling; }

std::string Stack::Text() const {
  std::ostringstream out;
  backward::TraceResolver resolver;
  resolver.load_addresses(frames.data(), count);
  for (int i = 2; i < count; ++i) {  // without the two of this file
    const auto trace = resolver.resolve(backward::Trace(frames[i], static_cast<std::size_t>(i)));
    // Functions that were built into others: each place belongs to the name that comes after it.
    const auto& inner = trace.inliners;
    for (std::size_t k = 0; k <= inner.size(); ++k) {
      const std::string& function = k < inner.size() ? inner[k].function : trace.object_function;
      const auto& place = k ? inner[k - 1] : trace.source;
      if (!function.empty()) out << "  " << function << "  " << place.filename << ':' << place.line << '\n';
    }
  }
  return out.str();
}

}  // namespace Engine
