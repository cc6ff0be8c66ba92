// Asks for the margins of a report's pages.
#pragma once
#include <optional>

#include "framework/print/page_margins.h"
#include "platform/base/types.h"

namespace vr {

class CWnd;

// `margins` are the report's own, of which some may not be set: then the default ones apply. In the answer
// none is set if the user wants the defaults. Nothing: the user has cancelled. All in twips.
std::optional<PageMargins> askForPageMargins(CWnd* parent, const PageMargins& margins,
                                             const PageMargins& defaults, Size paper);

}  // namespace vr
