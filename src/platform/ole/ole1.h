// Objects as OLE 1.0 stored them. Old reports and databases hold them; they are only read.
#pragma once
#include <string_view>

#include "platform/ole/status.h"

namespace vr {

struct IStorage;
// Fills an empty storage with the object, as a program of today would have stored it.
HRESULT OleConvertOLESTREAMToIStorage(std::string_view stream, IStorage& to);

}  // namespace vr
