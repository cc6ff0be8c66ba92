// Objects that are asked as those of a host's project are (host_project.h).
#pragma once
#include <string>
#include <vector>

#include "platform/com/variant.h"

namespace vr {

// The names outlive the object.
using HostObjectProperties = std::vector<std::pair<std::string_view, Variant>>;

// An object that answers these properties by their names.
ComPtr<IDispatch> MakeHostObject(HostObjectProperties);
// Answers "Count", and "Item" with a number from 1.
ComPtr<IDispatch> MakeHostCollection(std::vector<ComPtr<IDispatch>> items);

}  // namespace vr
