// What spreadsheets of all kinds count alike.
#pragma once
#include <optional>
#include <string_view>

#include "output/export/export_api.h"

namespace vr {

inline constexpr double kTwipsPerCharacter = 105;  // of a column's width

// The days since the last one of 1899 that a date or a time stands for. Dates before March 1900, from which
// on all spreadsheets count alike, have no answer.
std::optional<double> daySerialOf(const ExportValue&);

// What a sheet has no room for fails the export, and is not left out.
[[noreturn]] void refuseColumnsBeyond(uint32_t most);
[[noreturn]] void refuseLongText(std::string_view text, size_t mostCharacters);

}  // namespace vr
