#pragma once
#include "platform/storage/storage.h"

namespace vr {

// Opens a compound file that another program may just be saving: while that locks it, this tries ten times.
HRESULT QMOpenStorageWhenFree(const std::string& path, uint32_t mode, ComPtr<IStorage>&);

}  // namespace vr
