// The report expert and its pages, for scripts.
#pragma once
#include <cstdint>

namespace vr::report_expert {

// clang-format off
enum : uint16_t { kExpert = 16679, kTabs = 8002, kBack = 8000, kNext = 8001 };
enum : uint16_t { kDataPage = 16661, kTables = 8150, kProject = 8152, kOther, kEnvironment, kDelete };
enum : uint16_t { kLinksPage = 16672, kLink = 2005, kClearLinks = 2008, kByKey = 2011 };
enum : uint16_t { kFieldsPage = 16577, kFieldTree = 16407, kAddField = 17127, kHeading = 17153 };
enum : uint16_t { kGroupPage = 16663, kAddGroup = 8600, kRemoveGroup, kGroupTree, kGroups };
enum : uint16_t { kTotalPage = 16665, kTotals = 8371, kGrandTotals = 8374 };
enum : uint16_t { kStylePage = 16670, kTitle = 8557 };
enum : uint16_t { kDrillPage = 16664, kSections = 8700 };
enum : uint16_t { kLabelPage = 16548, kLabelType = 17111 };
enum : uint16_t { kLetterPage = 16545, kLetterSection = 17090, kLetterFields = 17033, kAddToText = 16977 };
enum : uint16_t { kCrossTabPage = 22006, kAddColumn = 17170, kAddRow = 17603, kAddSummary = 17605 };
enum : uint16_t { kSubreportPage = 16595, kSubreportSource = 16572, kSubreportName = 17123, kSubreportExpert = 17126 };
// clang-format on

}  // namespace vr::report_expert
