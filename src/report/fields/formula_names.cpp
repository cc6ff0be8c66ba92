/*
 * Turns the number of a conditional attribute into the name its formula bears. The enum value is
 * the index into a constant table, so SuppressIfZero, which is 2, finds "Suppress_If_Zero". Two
 * names come from the resources instead and leave empty places in the table, which keep the later
 * names at their numbers. The assertion compares the counts alone: two names that change places
 * still compile, so a new name must go in at the same position in both lists.
 */
#include "report/fields/formula_names.h"

#include "framework/app/message.h"
#include "platform/base/enum_size.h"
#include "text_ids.h"

namespace vr {
namespace {

// In the order and the paragraphs of FormulaName. The two empty ones stand in the resources.
// clang-format off
constexpr std::string_view kNames[] = {
    "",
    "Suppress_If_Duplicate", "Suppress_If_Zero", "Negative_Type", "Use_Thousands_Separators",
    "Use_Leading_Zero", "N_Decimal_Places", "Rounding_Type", "Currency_Symbol_Type",
    "Use_One_Currency_Symbol_Per_Page", "Currency_Position_Type", "Thousand_Symbol", "Decimal_Symbol",
    "Currency_Symbol", "Allow_Field_Clipping", "Boolean_Output_Type",

    "Date_Windows_Default_Type", "Date_Order", "Year_Type", "Month_Type", "Day_Type", "Date_First_Separator",
    "Date_Second_Separator", "Day_Of_Week_Type", "Day_Of_Week_Separator",

    "Time_Base", "AM_PM_Type", "Hour_Type", "Minute_Type", "Second_Type", "Hour_Minute_Separator",
    "Minute_Second_Separator", "AM_String", "PM_String", "Date_Time_Order", "Date_Time_Separator_String",

    "Word_Wrap", "First_Line_Indent", "Left_Indent", "Right_Indent", "Max_N_Lines",

    "Left_Line_Style", "Right_Line_Style", "Top_Line_Style", "Bottom_Line_Style", "Tight_Horizontal",
    "Tight_Vertical", "Drop_Shadow", "Fore_Color", "Back_Color", "Line_Width", "Fill_Style",

    "Object_Visibility", "Hor_Alignment", "Ver_Alignment", "Keep_Object_Together", "Split_Adornment",
    "Expand", "",

    "Section_Visibility", "Show_Area", "New_Page_Before", "New_Page_After", "Keep_Area_Or_Section_Together",
    "Suppress_Blank_Section", "Reset_Page_N_After", "Print_At_Bottom_Of_Page", "Underlay_Section",
    "Section_Back_Color",

    "Font_Color", "On_Demand_Subreport", "Era_Type", "Calendar_Type", "Date_Zero_Separator",
    "Date_Third_Separator", "Day_Of_Week_Position", "", "Text_Interpretation", "Day_Of_Week_Enclosure",
    "Use_Reverse_Sign_For_Display", "Rotation",

    "Font_Size", "Font_Strikeout", "Font_Underline", "Font_Style", "Font_Name", "Subreport_Tab_Text",
};
// clang-format on
static_assert(std::size(kNames) == enumSize<FormulaName>());

}  // namespace

// The two resource names are asked for before the table, where their places hold empty text.
std::string formulaNameText(FormulaName name) {
  if (name == FormulaName::ToolTipText) return resourceText(textId::toolTipFormula);
  if (name == FormulaName::Hyperlink) return resourceText(textId::hyperlinkFormula);
  // The test of the range matters because a FormulaName can be cast from a number beyond the last
  // one, 86; such a value gives empty text, as None does.
  return std::string(size_t(name) < std::size(kNames) ? kNames[size_t(name)] : "");
}

}  // namespace vr
