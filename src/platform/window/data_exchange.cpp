/*
 * Moves values between a dialog's controls and a program's variables, in the direction that `save`
 * gives. UpdateData makes the CDataExchange and calls DoDataExchange, whose DDX functions each
 * find their control through control(), which also remembers it as the last one. If a text is
 * refused, Fail puts the focus on that last control and throws, and UpdateData turns the exception
 * into false. While controls are being filled the dialog is deaf to notifications; while they are
 * read it is not.
 */
#include "platform/window/data_exchange.h"

#include <charconv>

#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/window/controls.h"
#include "platform/window/internal.h"
#include "platform/window/message_box.h"
#include "platform/window/range_controls.h"

namespace vr {

namespace {
constexpr uint16_t kWholeNumberWanted = 61714, kTextTooLong = 61716;

// The text with the numbers in place of %1s and %2s.
std::string refusalText(uint16_t id, std::initializer_list<int64_t> numbers) {
  // Each number replaces the first occurrence of its own placeholder: {1, 100} makes "%1s to %2s"
  // into "1 to 100". A placeholder that the text lacks is passed over.
  std::string text = LoadString(id).value_or("");
  char digit = '1';
  for (int64_t number : numbers) {
    const std::string placeholder{'%', digit++, 's'};
    if (size_t at = text.find(placeholder); at != text.npos)
      text.replace(at, placeholder.size(), std::to_string(number));
  }
  return text;
}

// Spaces around the number are allowed, anything else is not: " 42 " gives 42, while "42x", "4 2"
// and a number beyond 64 bits give nothing. A text of spaces alone is trimmed to an empty one,
// which from_chars refuses.
std::optional<int64_t> wholeNumberIn(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
  text.remove_suffix(text.size() - (text.find_last_not_of(' ') + 1));
  int64_t number = 0;
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error != std::errc() || end != text.data() + text.size()) return {};
  return number;
}

bool isComboBox(const CWnd& control) {
  return control.GetClassName() == "COMBOBOX";
}

// The dialog hears no notifications as long as this lives.
class DeafScope {
 public:
  // A count rather than a flag, so that scopes may nest. The shared pointer keeps the peer alive
  // until the destructor has counted down, even if the window goes in the meantime.
  explicit DeafScope(Peer& dialog) : dialog_(dialog.shared_from_this()) { ++dialog_->deaf; }
  DeafScope(const DeafScope&) = delete;
  ~DeafScope() { --dialog_->deaf; }

 private:
  std::shared_ptr<Peer> dialog_;
};
}  // namespace

CWnd& CDataExchange::control(uint16_t id) {
  CWnd* c = dialog.GetDlgItem(id);
  if (!c)
    throw CResourceException("dialog " + std::to_string(dialog.templateId()) + " has no control " +
                             std::to_string(id));
  last = c->handle();
  return *c;
}
// Never returns. The control is looked up again by its handle, and if it no longer exists only the
// exception remains. Its whole text is selected so that typing replaces it.
void CDataExchange::Fail() {
  if (CWnd* c = windowFrom(last)) {
    c->SetFocus();
    c->SendMessage(EM_SETSEL, 0, -1);
  }
  throw CUserException();
}
// The focus moves after the message box has closed, not before.
void CDataExchange::Fail(std::string_view message) {
  MessageBox(&dialog, message, dialog.GetTopLevelParent()->GetWindowText(), MB_ICONEXCLAMATION);
  Fail();
}

// False if there is no window or a value was refused. Variables saved before the refusal keep
// their new values.
bool CDialog::UpdateData(bool save) {
  if (!*this) return false;
  CDataExchange x{*this, save};
  std::optional<DeafScope> filling;
  if (!save) filling.emplace(*peer_);
  try {
    DoDataExchange(x);
    return true;
  } catch (const CUserException&) {
    return false;
  }
}

// An edit of several lines has line ends of its own. They are no change of the user's.
static bool differInWords(std::string a, std::string b) {
  std::erase(a, '\r');
  std::erase(b, '\r');
  return a != b;
}

// When saving, a value that differs only in '\r' stays untouched: "a\nb" is not overwritten by
// "a\r\nb".
void DDX_Text(CDataExchange& x, uint16_t id, std::string& value) {
  CWnd& c = x.control(id);
  std::string shown = c.GetWindowText();
  if (!x.save) {
    if (shown != value) c.SetWindowText(value);  // the same text would count as a change too
  } else if (differInWords(shown, value)) {
    value = std::move(shown);
  }
}
// Combo boxes and edits have different messages for the limit. The length is checked before the
// value is written, so a text that is too long leaves the variable as it was.
void DDX_Text(CDataExchange& x, uint16_t id, std::string& value, int mostLength) {
  CWnd& c = x.control(id);
  if (!x.save) c.SendMessage(isComboBox(c) ? CB_LIMITTEXT : EM_LIMITTEXT, uintptr_t(mostLength));
  if (x.save && characterCount(c.GetWindowText()) > size_t(mostLength))
    x.Fail(refusalText(kTextTooLong, {mostLength}));
  DDX_Text(x, id, value);
}

// Both bounds are included: with 1 and 100, "100" is taken and "101" refused. A disabled field
// with an unusable text is no error, since the user could not correct it; the value then stays.
void exchangeNumber(CDataExchange& x, uint16_t id, int64_t& value, int64_t least, int64_t most) {
  CWnd& field = x.control(id);
  if (x.save) {
    auto number = wholeNumberIn(field.GetWindowText());
    if (number && *number >= least && *number <= most)
      value = *number;
    else if (field.IsWindowEnabled())
      x.Fail(refusalText(kWholeNumberWanted, {least, most}));
    return;
  }
  // A spin button attached to the field gets the same bounds, before the text is set.
  for (CWnd* c : x.dialog.children())
    if (auto* spin = dynamic_cast<CSpinButtonCtrl*>(c); spin && spin->GetBuddy() == &field)
      spin->SetRange(within32Bits(least), within32Bits(most));
  std::string text = std::to_string(value);
  DDX_Text(x, id, text);
}

static void exchange(CDataExchange& x, uint16_t id, int& value, uint32_t get, uint32_t set) {
  CWnd& c = x.control(id);
  if (x.save)
    value = int(c.SendMessage(get));
  else
    c.SendMessage(set, uintptr_t(value));
}
void DDX_Check(CDataExchange& x, uint16_t id, int& state) {
  exchange(x, id, state, BM_GETCHECK, BM_SETCHECK);
}
// The third state, BST_INDETERMINATE, is saved as false.
void DDX_Check(CDataExchange& x, uint16_t id, bool& checked) {
  int state = checked;
  DDX_Check(x, id, state);
  checked = state == BST_CHECKED;
}
void DDX_LBIndex(CDataExchange& x, uint16_t id, int& row) {
  exchange(x, id, row, LB_GETCURSEL, LB_SETCURSEL);
}
void DDX_CBIndex(CDataExchange& x, uint16_t id, int& row) {
  exchange(x, id, row, CB_GETCURSEL, CB_SETCURSEL);
}

// `chosen` counts the radio buttons from `first` up to the next control with WS_GROUP, in the
// order of the dialog's children. Other controls between them are skipped without a number: radio,
// text, radio are 0 and 1. With none checked, saving gives -1, and filling with -1 clears them
// all.
void DDX_Radio(CDataExchange& x, uint16_t first, int& chosen) {
  CWnd* start = &x.control(first);
  if (x.save) chosen = -1;
  int n = -1;
  for (CWnd* c : x.dialog.children()) {
    if (c == start) n = 0;
    if (n < 0) continue;
    if (c != start && c->GetStyle() & WS_GROUP) break;
    // The class is compared too, because the same low style bits mean something else in other
    // classes.
    if ((c->GetStyle() & BS_TYPEMASK) != BS_AUTORADIOBUTTON || c->GetClassName() != "BUTTON") continue;
    if (x.save && c->SendMessage(BM_GETCHECK)) chosen = n;
    if (!x.save) c->SendMessage(BM_SETCHECK, n == chosen);
    ++n;
  }
}

// Here the position in `buttons` is the number, so neither order nor WS_GROUP in the dialog
// matters. When filling, DDX_Check returns `checked` unchanged, and `chosen` keeps its value.
void exchangeRadios(CDataExchange& x, const std::vector<uint16_t>& buttons, int& chosen) {
  if (x.save) chosen = -1;
  for (int i = 0; i < int(buttons.size()); ++i) {
    bool checked = i == chosen;
    DDX_Check(x, buttons[size_t(i)], checked);
    if (checked) chosen = i;
  }
}

// A row's data is its number in the table, so that the list may sort its rows.
void fillChoices(CWnd& list, const std::vector<uint16_t>& textIds, int chosen) {
  const bool combo = isComboBox(list);
  list.SendMessage(combo ? CB_RESETCONTENT : LB_RESETCONTENT);
  for (size_t i = 0; i < textIds.size(); ++i) {
    std::string text = LoadString(textIds[i]).value_or("");
    auto row = uintptr_t(list.SendMessage(combo ? CB_ADDSTRING : LB_ADDSTRING, 0, intptr_t(text.c_str())));
    list.SendMessage(combo ? CB_SETITEMDATA : LB_SETITEMDATA, row, intptr_t(i));
  }
  // Selecting waits for a second pass because a sorted list shifts rows as texts are added. With
  // "Pear", "Apple" and chosen 0, Pear ends in row 1, and its data 0 finds it there. A number
  // outside the table selects nothing.
  for (size_t row = 0; row < textIds.size(); ++row)
    if (list.SendMessage(combo ? CB_GETITEMDATA : LB_GETITEMDATA, row) == chosen)
      list.SendMessage(combo ? CB_SETCURSEL : LB_SETCURSEL, row);
}
// The reverse of fillChoices: the selected row's data, not the row itself, or -1 without a
// selection.
int chosenNumber(CWnd& list) {
  const bool combo = isComboBox(list);
  intptr_t row = list.SendMessage(combo ? CB_GETCURSEL : LB_GETCURSEL);
  return row < 0 ? -1 : int(list.SendMessage(combo ? CB_GETITEMDATA : LB_GETITEMDATA, uintptr_t(row)));
}

}  // namespace vr
