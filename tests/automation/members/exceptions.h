// Properties that lose what a program puts into them, and why that is right. They are named as the walk names
// them: "Report.Sections.Item(3) ISection.Height".
#pragma once
#include <string_view>

namespace vr {

// The report's file does not have it.
bool isOfSession(std::string_view property);
// It makes something else of some values, or does nothing with them.
bool takesOtherwise(std::string_view property);
// It takes none of the walk's values in place of another. Named without its place: "ISection.Height".
bool keepsNone(std::string_view member);

}  // namespace vr
