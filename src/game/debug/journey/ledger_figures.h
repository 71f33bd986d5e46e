// A ledger for people to read.
#pragma once
#include <string>

#include "game/debug/journey/checks/ledger.h"

namespace QIV::Debug {

/// Tables in Markdown, and beside them a picture with the same name and the ending ".svg". `player` is that
/// of JourneyOptions. Throws when the disk refuses.
void WriteFigures(const Ledger& ledger, const std::string& player, const std::string& file);

}  // namespace QIV::Debug
