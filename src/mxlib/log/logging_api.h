// The entry points of a logging library, which exports them as C functions under these names. It needs
// GetDLLVersion, Init, Term and at least one of the other four. All answer other than 0 for success, and any
// thread may call those that take events.
#pragma once
#include <cstdint>

namespace vr::logging_api {

using GetDLLVersion = int(uint32_t);  // must be there, but is never called
using Init = int(uint32_t initFlag, const char* modulePath, uint32_t reserved);
using Error = int(uint32_t type, uint32_t category, uint32_t messageId, uint32_t count,
                  const char* const* arguments);
using Error2 = int(uint32_t type, uint32_t category, uint32_t messageId, const char* text);
using Audit = Error;
using Audit2 = Error2;
using Term = int();

}  // namespace vr::logging_api
