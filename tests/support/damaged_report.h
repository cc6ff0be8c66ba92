// A report with saved data, one of whose streams is damaged, is refused or opens without harm; then it can be
// read and saved. The input is a list of changes to the stream: 2 bytes where, 1 byte what.
#pragma once
#include "support/saved_report.h"

namespace vr {

ComPtr<IStorage> newStorage();
std::string withChanges(std::string bytes, std::span<const uint8_t> changes);

void openDamaged(std::string_view stream, const uint8_t* data, size_t size);

}  // namespace vr
