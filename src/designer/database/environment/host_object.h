// Objects that are asked as those of a host's project are (host_project.h). The class HostProperties in
// database/sources/host_description.h is something else, and no file can include both.
#pragma once
#include <string>
#include <vector>

#include "platform/com/variant.h"

namespace vr {

using HostProperties = std::vector<std::pair<std::string_view, Variant>>;  // The names outlive the object.

// An object that answers these properties by their names.
ComPtr<IDispatch> MakeHostObject(HostProperties);
// Answers "Count", and "Item" with a number from 1.
ComPtr<IDispatch> MakeHostCollection(std::vector<ComPtr<IDispatch>> items);

}  // namespace vr
