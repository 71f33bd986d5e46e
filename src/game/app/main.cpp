// Pufflewick, from the icon on.
#include "engine/app/run.h"

int main(int count, char** words) {
  return Engine::Run({.name = "Pufflewick", .firstScene = "PreBoot"}, count, words);
}
