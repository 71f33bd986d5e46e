#define BACKWARD_HAS_DW 1
#include "engine/base/stack.h"

#include <cxxabi.h>
#include <dlfcn.h>
#include <dwarf.h>
#include <elfutils/libdwfl.h>
#include <execinfo.h>
#include <unistd.h>

#include <backward.hpp>
#include <cstdlib>

static thread_local Engine::Stack stackOfThrow;

// Replaces __cxa_throw: records the stack, then calls the original. (The function has another name in C++,
// since g++ and clang declare __cxa_throw differently.)
using ThrowFunction = void (*)(void* object, void* type, void (*destroy)(void*));
extern "C" [[noreturn]] void KeepStackOfThrow(void* object, void* type,
                                              void (*destroy)(void*)) __asm__("__cxa_throw");
extern "C" void KeepStackOfThrow(void* object, void* type, void (*destroy)(void*)) {
  stackOfThrow = Engine::StackHere();
  static const auto original = reinterpret_cast<ThrowFunction>(dlsym(RTLD_NEXT, "__cxa_throw"));
  original(object, type, destroy);
  __builtin_unreachable();
}

namespace Engine {

namespace {
std::string Demangled(const char* symbol) {
  char* demangled = abi::__cxa_demangle(symbol, nullptr, nullptr, nullptr);
  std::string name = demangled ? demangled : symbol;
  std::free(demangled);
  return name;
}

/// The debug information of the running program and its libraries. (backward-cpp could also read it, but
/// takes seconds for an address without debug information, such as that of _start.)
class DebugInformation {
 public:
  DebugInformation() {
    dwfl_report_begin(session);
    dwfl_linux_proc_report(session, getpid());
    dwfl_report_end(session, nullptr, nullptr);
  }
  ~DebugInformation() { dwfl_end(session); }

  /// Returns a line for each function inlined at this address, then one for the function that contains it.
  std::string DescribeFunctions(void* codeAddress) const {
    const auto address = reinterpret_cast<Dwarf_Addr>(codeAddress);
    Dwfl_Module* module = dwfl_addrmodule(session, address);
    const char* symbol = module ? dwfl_module_addrname(module, address) : nullptr;
    if (!symbol) return "";
    std::string lines, location = LocationText(nullptr, 0);
    Dwarf_Addr start = 0;
    if (Dwarf_Die* unit = dwfl_module_addrdie(module, address, &start)) {
      if (Dwarf_Line* line = dwarf_getsrc_die(unit, address - start)) {
        int number = 0;
        dwarf_lineno(line, &number);
        location = LocationText(dwarf_linesrc(line, nullptr, nullptr), number);
      }
      Dwarf_Die* scopes = nullptr;  // from the innermost outwards
      const int count = dwarf_getscopes(unit, address - start, &scopes);
      for (int i = 0; i < count && dwarf_tag(&scopes[i]) != DW_TAG_subprogram; ++i)
        if (dwarf_tag(&scopes[i]) == DW_TAG_inlined_subroutine) {
          const char* name = dwarf_diename(&scopes[i]);
          lines += std::string("  ") + (name ? name : "?") + location;
          location = CallLocation(*unit, scopes[i]);  // where the next function outwards calls this one
        }
      std::free(scopes);
    }
    return lines + "  " + Demangled(symbol) + location;
  }

 private:
  static std::string LocationText(const char* file, std::uint64_t line) {
    return std::string("  ") + (file ? file : "") + ':' + std::to_string(line) + '\n';
  }
  /// Returns the place where an inlined function is called.
  static std::string CallLocation(Dwarf_Die& unit, Dwarf_Die& inlined) {
    const auto readNumber = [&](unsigned attributeName) {
      Dwarf_Attribute attribute;
      Dwarf_Word value = 0;
      dwarf_formudata(dwarf_attr(&inlined, attributeName, &attribute), &value);
      return value;
    };
    Dwarf_Files* files = nullptr;
    std::size_t count = 0;
    dwarf_getsrcfiles(&unit, &files, &count);
    const auto file = readNumber(DW_AT_call_file);
    return LocationText(file < count ? dwarf_filesrc(files, file, nullptr, nullptr) : nullptr,
                        readNumber(DW_AT_call_line));
  }

  // Ignores the separate debug files of system libraries, as function names are enough.
  static int SkipDebugFile(Dwfl_Module*, void**, const char*, Dwarf_Addr, const char*, const char*, GElf_Word,
                           char**) {
    return -1;
  }
  const Dwfl_Callbacks callbacks{dwfl_linux_proc_find_elf, SkipDebugFile, nullptr, nullptr};
  Dwfl* const session = dwfl_begin(&callbacks);
};
}  // namespace

[[gnu::noinline]] std::string FullNameOf(const std::type_info& type) { return Demangled(type.name()); }

Stack StackHere() {
  Stack s;
  s.count = backtrace(s.frames.data(), static_cast<int>(s.frames.size()));
  // A return address is that of the instruction after the call, which may belong to the next line.
  for (int i = 0; i < s.count; ++i) s.frames[i] = static_cast<char*>(s.frames[i]) - 1;
  return s;
}

const Stack& StackOfThrow() { return stackOfThrow; }

void ReportCrashes() {
  // On developers' systems, this variable names a server for debug information. Waiting for it could take
  // minutes.
  unsetenv("DEBUGINFOD_URLS");
  static backward::SignalHandling handling;
}

std::string Stack::Text() const {
  const DebugInformation information;
  std::string text;
  constexpr int skipped = 2;  // StackHere and its caller
  for (int i = skipped; i < count; ++i) text += information.DescribeFunctions(frames[i]);
  return text;
}

}  // namespace Engine
