// Turns a ledger into tables and charts.
#pragma once
#include <string>

#include "game/debug/journey/checks/ledger.h"

namespace QIV::Debug {

/// Writes tables in Markdown, and beside them a picture with the same name and the ending ".svg". `player` is
/// JourneyOptions::player. Throws if it can't write.
void WriteFigures(const Ledger& ledger, const std::string& player, const std::string& file);

}  // namespace QIV::Debug
