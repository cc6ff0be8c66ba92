#pragma once
#include "designer/linking/link_set.h"

namespace vr {

// "Choose Visual Linking Table": the user picks a table of the diagram. Null: he cancelled, or it has none.
LinkBox* askForLinkBox(CWnd& parent, const LinkSet&);

}  // namespace vr
