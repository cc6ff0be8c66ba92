// Asks which type of OLAP database to open.
#pragma once
#include <optional>
#include <string>

#include "olap/component_api.h"

namespace vr {

class CWnd;

struct OlapDatabaseType {
  std::string library, displayText;  // which opens databases of this type; and its name for people
};
// Types that the component cannot describe are left out. Nothing: the user cancelled.
std::optional<OlapDatabaseType> askForOlapDatabaseType(CWnd* parent, IOlapDatabaseTypes&);

}  // namespace vr
