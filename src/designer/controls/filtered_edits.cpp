/*
 * Keeps unwanted characters out of number fields by answering their WM_CHAR before the edit
 * control sees it. The whole-number fields judge a character by itself, while the decimal field
 * also looks at the text around the selection. Only typed characters are checked, so a field can
 * still hold other text, and the reading methods have to make a number of whatever they find.
 * VNoSelectAllEdit filters no characters but changes how a field answers the keyboard handling of
 * its dialog.
 */
#include "designer/controls/filtered_edits.h"

#include <charconv>
#include <limits>

#include "framework/base/number_text.h"
#include "framework/base/text.h"
#include "platform/base/ascii.h"
#include "platform/system/locale.h"

namespace vr {
namespace {

// Backspace (8) and Ctrl+V (22) arrive as WM_CHAR too, so a filter that refused these would stop
// editing by keyboard.
bool isControlCharacter(char32_t c) {
  constexpr char32_t kDelete = 0x7F;
  return c < ' ' || c == kDelete;
}

bool isDigitOrControl(char32_t c) {
  return isAsciiDigit(c) || isControlCharacter(c);
}

// Without leading digits from_chars leaves the 0 in place, and what follows the digits is ignored:
// "12ab" gives 12. A number too large becomes the greatest of its type, so "70000" read as
// uint16_t gives 65535.
template <class Number>
Number leadingNumber(std::string_view text) {
  Number value = 0;
  const std::errc failure = std::from_chars(text.data(), text.data() + text.size(), value).ec;
  return failure == std::errc::result_out_of_range ? std::numeric_limits<Number>::max() : value;
}

}  // namespace

// ---- Whole numbers

std::optional<uint32_t> VFilteredEdit::GetUnsigned() const {
  const std::string text = GetWindowText();
  if (text.empty()) return {};
  return leadingNumber<uint32_t>(text);
}

bool VFilteredEdit::AcceptsCharacter(char32_t c) {
  return isDigitOrControl(c) || (c == '-' && minus_ == MinusSign::Allowed);
}

intptr_t VFilteredEdit::OnMessage(const Msg& m) {
  return m.id == WM_CHAR && !AcceptsCharacter(char32_t(m.wParam)) ? 0 : CEdit::OnMessage(m);
}

// The count covers the whole text, digits or not. It tells an empty field (0) from one that holds
// "0" (1), as both give the value 0.
int VDigitsItemEdit::GetWindowNumberText(uint16_t& value) const {
  constexpr int kMostCharacters = 6;
  const std::string text = GetWindowText();
  value = leadingNumber<uint16_t>(text);
  return std::min(QMString::GetLength(text), kMostCharacters);
}

intptr_t VDigitsItemEdit::OnMessage(const Msg& m) {
  return m.id == WM_CHAR && !isDigitOrControl(char32_t(m.wParam)) ? 0 : TDialogComboBoxItem::OnMessage(m);
}

// ---- Numbers with decimals

char32_t VFilteredComboEdit::decimalCharacter() const {
  if (decimal_ == DecimalSign::Point) return '.';
  return QMString::CharAt(GetLocaleInfo(LOCALE_USER_DEFAULT, LOCALE_SDECIMAL).value_or("."), 0);
}

void VFilteredComboEdit::SetDouble(double value, int decimals) {
  auto format = decimal_ == DecimalSign::Point ? formatNumber : QMFormatNumber;
  SetWindowText(format(value, decimals, /*fixed=*/true));
}

std::optional<double> VFilteredComboEdit::GetDouble() const {
  const std::string text = GetWindowText();
  if (text.empty()) return {};
  return (decimal_ == DecimalSign::Point ? QMParseNumber(text) : QMParseNumberLocale(text)).value_or(0);
}

// What is selected does not count, since the character takes its place.
bool VFilteredComboEdit::AcceptsCharacter(char32_t c) {
  if (isControlCharacter(c)) return true;
  int start = 0, end = 0;
  GetSel(start, end);
  const std::string text = GetWindowText();
  // With "-12.5" and ".5" selected, the rest is "-12" and a new decimal sign may be typed; with
  // nothing selected it is refused.
  const std::string rest = QMString::Left(text, start) + QMString::MidToEnd(text, end);
  auto holds = [&](char32_t sign) {
    return QMString::FindChar(rest, sign) != kNotFound;
  };
  if (start == 0 && holds('-')) return false;  // Nothing goes in front of the minus.
  // A second minus does not get this far, since the line above has refused it.
  if (c == '-') return minus_ == MinusSign::Allowed && start == 0;
  return c == decimalCharacter() ? !holds(c) : isDigitOrControl(c);
}

intptr_t VFilteredComboEdit::OnMessage(const Msg& m) {
  return m.id == WM_CHAR && !AcceptsCharacter(char32_t(m.wParam)) ? 0 : CEdit::OnMessage(m);
}

bool VFilteredComboBox::SubclassEdit() {
  return edit() && field_.SubclassWindow(*edit());
}

// ---- Keeping the selection

intptr_t VNoSelectAllEdit::OnMessage(const Msg& m) {
  switch (m.id) {
    case WM_KEYUP: return 0;  // A field has no use for it, and the windows around need not hear of it.
    // Without this flag the dialog manager does not select the whole text when Tab moves the focus
    // here.
    case WM_GETDLGCODE: return TDialogComboBoxItem::OnMessage(m) & ~DLGC_HASSETSEL;
  }
  return TDialogComboBoxItem::OnMessage(m);
}

}  // namespace vr
