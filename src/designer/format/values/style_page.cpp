#include "designer/format/values/style_page.h"

#include "designer/format/values/custom_sheets.h"
#include "dialogs/date-time-format.h"
#include "framework/app/message.h"
#include "platform/window/controls.h"
#include "platform/window/message_box.h"
#include "text_ids.h"

namespace vr {

namespace style_page {
using enum dateTimeStylePage::Id;  // The page for numbers has the same ids.

uint32_t nameOf(FieldType type) {
  switch (type) {
    case FieldType::Currency: return textId::valueTypes + 1;
    case FieldType::Date: return textId::valueTypes + 2;
    case FieldType::DateTime: return textId::valueTypes + 3;
    case FieldType::Time: return textId::valueTypes + 6;
    default: return textId::valueTypes + 4;
  }
}
}  // namespace style_page

void VFormatStylePage::Init(FormatSample& sample, const FormulaOwner& owner) {
  VFormatPage::Init(sample, owner);
  styles_ = MakeStyles();
  dropsFormulas_ = false;
}

std::string VFormatStylePage::GetCaption() const {
  return resourceText(style_page::nameOf(sample().valueType));
}

void VFormatStylePage::DoDataExchange(CDataExchange& exchange) {
  VFormatPage::DoDataExchange(exchange);
  if (!exchange.save) showStyle();
}

// A format with formulas is none of the styles, whatever its values are.
void VFormatStylePage::showStyle() {
  auto& list = control<CListBox>(style_page::kStyles);
  if (!list.GetCount())
    for (const ValueStyle& style : styles_) list.AddString(style.text);

  const RDFieldFormat& format = *sample().field;
  const auto style = std::ranges::find_if(
      styles_, [&](const ValueStyle& one) { return parts().AreSame(one.format, format); });
  const int custom = int(styles_.size());
  if (style != styles_.end() && !hasFormulas()) {
    list.SetCurSel(int(style - styles_.begin()));
    return;
  }
  if (list.GetCount() == custom) list.AddString(resourceText(textId::customStyles));
  list.SetCurSel(custom);
  custom_ = format;
}

void VFormatStylePage::chooseStyle(int row) {
  if (row < 0) return;
  sample().chosen.valueStyle = true;
  const bool hadFormulas = hasFormulas();
  parts().Copy(size_t(row) < styles_.size() ? styles_[size_t(row)].format : custom_, *sample().field);
  if (hadFormulas != hasFormulas()) dropsFormulas_ = hadFormulas;
  UpdateData(false);
}

// OnApply warns of lost formulas only where a ready-made style or the system's format has taken their place.
// Both are asked for: a date and time that follows the system in an order of its own is none of the styles.
void VFormatStylePage::editStyle() {
  const bool hadFormulas = hasFormulas();
  Customize();
  UpdateData(false);
  const bool isStyle = selectedRow(style_page::kStyles) < int(styles_.size());
  const bool followsSystem = sample().field->common->useSystemDefaults;
  if (hadFormulas && !hasFormulas() && (isStyle || followsSystem)) dropsFormulas_ = true;
}

intptr_t VFormatStylePage::OnMessage(const Msg& m) {
  switch (m.key()) {
    case command(style_page::kStyles, LBN_SELCHANGE): chooseStyle(selectedRow(style_page::kStyles)); return 0;
    case command(style_page::kCustomize): editStyle(); return 0;
  }
  return VFormatPage::OnMessage(m);
}

bool VFormatStylePage::OnApply() {
  if (dropsFormulas_ && !hasFormulas() &&
      QMMessageBoxFmt(this, textId::warningCaption, textId::askDropFormulas,
                      MB_OKCANCEL | MB_ICONEXCLAMATION) != IDOK)
    return false;
  return VFormatPage::OnApply();
}

std::vector<ValueStyle> VDateTimeFieldFormatStylePage::MakeStyles() const {
  return VDateTimeStyleTable(sample().valueType);
}

void VDateTimeFieldFormatStylePage::Customize() {
  VDateTimeCustomStyleSheet(this, sample(), formulas_.GetOwner()).DoModal();
}

}  // namespace vr
