/*
 * Edits the formats that new fields get, separately for each of seven kinds of values. LoadOptions
 * reads them into formats_, and a button opens the sheet for one entry. After OK, the formats of
 * the object and its border go into newObjects_ at once, but the format of the values reaches the
 * shared defaults only in SaveOptions.
 */
#include "designer/options/fields_page.h"

#include "designer/format/field_sheets.h"
#include "designer/format/format_changes.h"
#include "dialogs/options.h"
#include "report/commands/formats/new_field_object.h"
#include "report/formats/default_formats.h"

namespace vr {

namespace fields_page {
using enum fieldOptionsPage::Id;

struct KindButton {
  uint16_t id;
  FieldType type;
};
// LoadOptions fills formats_ in this order, and OnMessage uses one index for both.
constexpr KindButton kButtons[] = {{kString, FieldType::String},     {kNumber, FieldType::Number},
                                   {kCurrency, FieldType::Currency}, {kDate, FieldType::Date},
                                   {kTime, FieldType::Time},         {kDateTime, FieldType::DateTime},
                                   {kBoolean, FieldType::Boolean}};

NewObjectFormat optionsOf(const RDReportObjectFormatInstance& object) {
  return {.Visible = object.shown,
          .HorizontalAlignment = int16_t(object.horAlignment),
          .KeepObjectTogether = object.keepTogether,
          .SplitAdornment = object.notClosedAtPageBreak,
          .Expand = object.canGrow,
          .Rotation = int16_t(object.rotation),
          .hyperlink = object.hyperlink};
}
NewObjectBorder optionsOf(const RDAdornmentTypeInstance& border) {
  return {.LeftLineStyle = int16_t(border.leftLineStyle),
          .RightLineStyle = int16_t(border.rightLineStyle),
          .TopLineStyle = int16_t(border.topLineStyle),
          .BottomLineStyle = int16_t(border.bottomLineStyle),
          .TightHorizontal = border.tightHorizontal,
          .DropShadow = border.dropShadow,
          .ForegroundColour = border.borderColour,
          .BackgroundColour = border.backColour};
}
}  // namespace fields_page

VFieldsOptionsPage::VFieldsOptionsPage()
    : OptionsPage(fields_page::kTemplate), newObjects_(AddOptions(GetNewObjectOptions)) {}

void VFieldsOptionsPage::LoadOptions() {
  OptionsPage::LoadOptions();
  formats_.clear();
  for (const auto& button : fields_page::kButtons) {
    NewObjectLook look = lookOfNewObject(button.type);
    RDFieldFormat field;
    RDDefaultFieldFormats::GetInstance().CopyDefaultInto(field, button.type);
    // The field format is stored twice; the second copy stays as loaded, for SaveOptions to
    // compare.
    formats_.push_back({button.type, std::move(look.format), std::move(look.border), field, field});
  }
}

void VFieldsOptionsPage::SaveOptions() {
  OptionsPage::SaveOptions();
  RDDefaultFieldFormats& defaults = RDDefaultFieldFormats::GetInstance();
  bool changed = false;
  for (const Formats& formats : formats_) {
    // Kinds that the user left alone are not written, and Refresh runs once at the end, only if
    // something was stored.
    if (isSameFormat(formats.field, formats.fieldBefore)) continue;
    defaults.StoreDefault(formats.field, formats.type);
    changed = true;
  }
  if (changed) defaults.Refresh();
}

intptr_t VFieldsOptionsPage::OnMessage(const Msg& m) {
  // Counting formats_ rather than the buttons means that before LoadOptions has run, no button
  // finds an entry to edit.
  for (size_t i = 0; i < formats_.size(); ++i) {
    if (m.key() != command(fields_page::kButtons[i].id)) continue;
    edit(formats_[i]);
    return 0;
  }
  return OptionsPage::OnMessage(m);
}

void VFieldsOptionsPage::edit(Formats& formats) {
  VDefaultFieldFormatSheet sheet(this, formats.type, {formats.object, formats.border, formats.field});
  if (sheet.DoModal() != IDOK) return;
  // Has to come before the conversions below, which read the edited formats. The entries are found
  // by the field type, not by the position of the button.
  sheet.Apply();
  // The format of the values waits for SaveOptions.
  *newObjects_.GetFormatEntry(int(formats.type)) = fields_page::optionsOf(*formats.object);
  *newObjects_.GetBorderEntry(int(formats.type)) = fields_page::optionsOf(*formats.border);
}

}  // namespace vr
