// The context for reading a single text, such as one that a developer has typed.
#pragma once
#include "engine/describe/value_type.h"

namespace Engine {

/// Use this in place of a ReadContext when no content file is being read. Error messages begin with
/// "source:line".
class TextContext {
 public:
  explicit TextContext(std::string source, int line = 0)
      : emptyTree(std::move(source), /*text=*/""), line(line) {}
  operator ReadContext() const { return {emptyTree, line}; }

 private:
  Tree emptyTree;  // as a ReadContext takes the file's name from its tree
  int line;
};

}  // namespace Engine
