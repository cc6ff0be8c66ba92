// A host's project of which there are only the files. It is asked as the host's own is (host_project.h).
#pragma once
#include "platform/com/variant.h"

namespace vr {

// The project whose data environments are the form files of a folder. A file that is none is passed over.
ComPtr<IDispatch> OpenProjectFolder(const std::string& folder);

}  // namespace vr
