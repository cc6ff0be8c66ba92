// The pages of Format Cross-Tab for scripts.
#pragma once
#include "support/row_drags.h"

namespace vr::cross_tab_expert {

// clang-format off
enum : uint16_t { kSheet = 16768, kTabs = 17183, kFieldsPage = 22006, kGalleryPage = 22007, kStylePage = 16720 };
enum : uint16_t { kTree = 16407, kRows = 17034, kColumns, kSummaries = 17693, kAddColumn = 17170, kAddRow = 17603,
                  kAddSummary = 17605, kRemove, kNewFormula = 17608, kChangeSummary = 17610, kGroupOptions,
                  kTopN, kEditFormula = 17221, kBrowse = 16690 };
enum : uint16_t { kStyles = 17588 };
enum : uint16_t { kColumnEntries = 17249, kRowEntries, kSuppressSubtotal = 17613, kSuppressLabel, kAlias = 17658,
                  kColour = 17612, kIndent = 17573, kIndentWidth = 17575, kGridLines = 17641, kRepeatLabels = 17343,
                  kKeepTogether = 17338 };
// clang-format on

}  // namespace vr::cross_tab_expert
