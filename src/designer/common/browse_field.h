// The dialog that shows what values a field has.
#pragma once
#include "framework/base/error.h"
#include "values/value_bytes.h"

namespace vr {

class CWnd;
class RDFieldDefinition;
class RDOLAPDatabaseFieldDefinition;
class VFieldListItem;

enum class MemberBrowsing { Look, ChooseOne, ChooseSeveral };

// With `chosen` the user may take a value over: then the answer is true. Failures are shown.
//
// The members of a cube have a dialog of their own, which sends each choice to the parent; the answer is
// false then. With `severalMembers` it stays open after the first.
bool BrowseFieldData(CWnd* parent, RDFieldDefinition&, ValueBytes* chosen = nullptr,
                     bool severalMembers = false);

// The same for a row of a list or tree. One without a field, and no row at all, answer false.
bool BrowseFieldDataFromList(CWnd* parent, VFieldListItem*, ValueBytes* chosen = nullptr,
                             bool severalMembers = false);

ErrorCode browseMembers(CWnd* parent, RDOLAPDatabaseFieldDefinition& dimension, MemberBrowsing);

}  // namespace vr
