#pragma once
#include "designer/linking/link_set.h"

namespace vr {

// "Link Options": the index in use, partial matches, how the linked tables are read, and the join type.
// Nothing: the user cancelled. LinkSet::SetLinkOptions takes the answer.
std::optional<BoxLink> askForLinkOptions(CWnd& parent, const LinkSet&, const BoxLink&);

}  // namespace vr
