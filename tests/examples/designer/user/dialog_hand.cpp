/*
 * Works the controls of a dialog at random, and records what a dialog shows so that a later
 * showing can be compared with it. Both start from the same walk over the visible and enabled
 * controls. A caller takes PageShownBy before it confirms a dialog, passes the result to OpenPage
 * when the dialog is open again, and compares only if that returned true. Differences then passes
 * over changes of mere form, such as another way to write the same number.
 */
#include "dialog_hand.h"

#include <optional>

#include "framework/base/number_text.h"
#include "platform/window/application.h"
#include "platform/window/controls.h"
#include "platform/window/property_sheet.h"
#include "platform/window/tab.h"
#include "platform/window/tree.h"
#include "values/typed_text.h"

namespace vr {
namespace {

// Both pointers are borrowed from the open dialog, so a list of these is stale once the dialog
// replaces its controls. The page is the dialog that holds the control directly, as scripts
// address a control by its page.
struct PlacedControl {
  CDialog* page;
  CWnd* control;
};

// Controls of pages within the page come last.
void findControls(CDialog& page, std::vector<PlacedControl>& found) {
  std::vector<CDialog*> pages;
  for (CWnd* child : page.children()) {
    // A hidden or disabled page is left out with everything on it.
    if (!child->IsWindowVisible() || !child->IsWindowEnabled()) continue;
    // OK and Cancel are left out, so whether the dialog is closed by them stays with the caller.
    if (auto* inner = dynamic_cast<CDialog*>(child))
      pages.push_back(inner);
    else if (const uint32_t id = child->GetDlgCtrlID(); id != IDOK && id != IDCANCEL)
      found.push_back({&page, child});
  }
  for (CDialog* inner : pages) findControls(*inner, found);
}

std::vector<PlacedControl> controlsOf(const CDialog& dialog) {
  std::vector<PlacedControl> found;
  findControls(const_cast<CDialog&>(dialog), found);
  return found;
}

// Of a list or of tabs; empty: none.
std::string chosenRow(const CWnd& control) {
  TCITEM tab{TCIF_TEXT};
  if (const auto* list = dynamic_cast<const CListBox*>(&control))
    return list->GetCurSel() < 0 ? "" : list->GetText(list->GetCurSel());
  if (const auto* tabs = dynamic_cast<const CTabCtrl*>(&control)) tabs->GetItem(tabs->GetCurSel(), tab);
  return tab.text;
}

bool isPushButton(const CWnd& control) {
  if (!dynamic_cast<const CButton*>(&control)) return false;
  const uint32_t kind = control.GetStyle() & BS_TYPEMASK;
  return kind == BS_PUSHBUTTON || kind == BS_DEFPUSHBUTTON || kind == BS_OWNERDRAW;
}

// The form tells the kinds apart later: a text is "'12'", a list "'a' 'b' " with a space after
// each row, a check box or radio button a bare number. Push buttons and empty lists give nothing
// and are not recorded.
std::string stateOf(const CWnd& control) {
  if (dynamic_cast<const CEdit*>(&control) || dynamic_cast<const CComboBox*>(&control))
    return "'" + control.GetWindowText() + "'";
  if (const auto* list = dynamic_cast<const CListBox*>(&control)) {
    std::string rows;
    for (int i = 0; i < list->GetCount(); ++i) rows += "'" + list->GetText(i) + "' ";
    return rows;
  }
  if (dynamic_cast<const CButton*>(&control) && !isPushButton(control))
    return std::to_string(const_cast<CWnd&>(control).SendMessage(BM_GETCHECK));
  return "";
}

}  // namespace

void DialogHand::ChangeSomething(CDialog& dialog) {
  const std::vector<PlacedControl> controls = controlsOf(dialog);
  if (controls.empty()) return;
  const auto& [page, control] = oneOf(controls);
  drive(*page, *control);
}

void DialogHand::drive(CDialog& page, CWnd& control) {
  static constexpr const char* kTexts[] = {"",      "0",          "1",        "12",
                                           "2.5",   "2,5",        "-3",       "a",
                                           "Größe", "2024-03-05", "1/2/2003", "{Orders.quantity}",
                                           "3000",  "5",          "Net",      "http://a.org"};
  const uint16_t id = control.GetDlgCtrlID();
  DialogScript user(page.templateId());
  // The count is tested before below() is called, so there is always a row to choose from. A zero
  // from below(5) sends a combo box on to the next branch, where text is typed; a list that gets a
  // zero from below(4) ends up with the mouse.
  if (auto* combo = dynamic_cast<CComboBox*>(&control); combo && combo->GetCount() > 0 && below(5))
    user.select(id, below(combo->GetCount()));
  else if (combo || dynamic_cast<CEdit*>(&control))
    user.setText(id, oneOf(kTexts));
  else if (auto* list = dynamic_cast<CListBox*>(&control); list && list->GetCount() > 0 && below(4))
    user.select(id, below(list->GetCount()));
  else if (auto* tabs = dynamic_cast<CTabCtrl*>(&control); tabs && tabs->GetItemCount() > 0)
    user.select(id, below(tabs->GetItemCount()));
  else if (dynamic_cast<CButton*>(&control))
    user.press(id);
  else {
    const Rect area = control.GetClientRect();
    const auto place = [&] {
      return Point{below(std::max(area.width(), 1)), below(std::max(area.height(), 1))};
    };
    // The same point twice makes a click, two points a drag. The sizes are raised to at least 1
    // above, so below() never gets 0 for an empty area.
    const Point from = place();
    return dragMouse(control, {from, below(3) ? from : place()});
  }
  user.run(page);
}

// ---- Looking

static const CDialog& pageOf(const CDialog& dialog) {
  const auto* sheet = dynamic_cast<const CPropertySheet*>(&dialog);
  const CDialog* page = sheet ? sheet->GetActivePage() : nullptr;
  return page ? *page : dialog;
}

ShownPage PageShownBy(const CDialog& dialog) {
  const CDialog& page = pageOf(dialog);
  ShownPage shown{page.templateId()};
  // Controls of one template may share an id, so their states are strung together under the key
  // instead of replacing each other.
  for (const auto& [within, control] : controlsOf(page))
    if (const std::string state = stateOf(*control); !state.empty())
      shown.controls[std::to_string(within->templateId()) + "/" + std::to_string(control->GetDlgCtrlID())] +=
          state;
  // This walk covers the whole dialog and not just the page, to include lists and tabs that belong
  // to the sheet itself.
  for (const auto& [within, control] : controlsOf(dialog))
    if (const std::string row = chosenRow(*control); !row.empty())
      shown.chosen.push_back({within->templateId(), uint16_t(control->GetDlgCtrlID()), row});
  return shown;
}

static bool openPage(CDialog& dialog, uint16_t page) {
  auto* sheet = dynamic_cast<CPropertySheet*>(&dialog);
  if (!sheet) return dialog.templateId() == page;
  for (int i = 0; i < sheet->GetPageCount(); ++i)
    if (sheet->GetPage(i)->templateId() == page) return sheet->SetActivePage(i);
  return false;
}

bool OpenPage(CDialog& dialog, const ShownPage& before) {
  if (!openPage(dialog, before.page)) return false;
  // The controls are listed anew for each row, because choosing the one before may have replaced
  // them.
  for (const ShownPage::Row& row : before.chosen)
    for (const auto& [page, control] : controlsOf(dialog)) {
      const bool isIt = page->templateId() == row.page && control->GetDlgCtrlID() == row.control;
      if (!isIt || chosenRow(*control) == row.text) continue;
      DialogScript(row.page).select(row.control, row.text).run(*page);
      PumpMessages();
      break;  // There may be other controls now.
    }
  // Choosing rows and tabs may have led to another page, so the wanted one is opened again at the
  // end.
  return openPage(dialog, before.page);
}

// "1200", "1,200" and "1,200.00" are one number, and so are "-3" and "(3)". Once a text was edited, its
// default alignment is the left one. The group of the others is called "Others" unless it has a name.
static std::string plainText(const std::string& state) {
  if (state == "'Default'") return "'Left'";
  if (state == "'Others'") return "''";
  if (!state.starts_with("'")) return state;
  bool isNumber = false;
  // The quotes are cut off before reading: "'1,200'" is read as 1,200 and becomes "1200.000000".
  // Numbers that differ only after the sixth decimal thus count as equal.
  const ValueBytes number =
      FLValue::FromText(FieldType::Number, std::string_view(state).substr(1, state.size() - 2), &isNumber);
  return isNumber ? std::to_string(valueAs<double>(number.data())) : state;
}

// Of a list it is that of each row.
static std::string plainForm(const std::string& state) {
  if (!state.ends_with("' ")) return plainText(state);
  std::string rows;
  // In "'a' '3' " the first row ends at 2 and the next starts at 4; the result is "'a' 3.000000 ".
  for (size_t from = 0, end; (end = state.find("' ", from)) != state.npos; from = end + 2)
    rows += plainText(state.substr(from, end + 1 - from)) + " ";
  return rows;
}

// Lists show a field with its table where the report uses it: "id" is "customers.id".
static bool isSameField(const std::string& one, const std::string& other) {
  const std::string& column = one.size() < other.size() ? one : other;
  // The letter is required so that "'5'" is not taken for the column of "'2.5'"; the length rules
  // out an empty text.
  return column.size() > 2 && isalpha(column[1]) &&
         (&column == &one ? other : one).ends_with("." + column.substr(1));
}

// Measurements follow the user's region, whatever the default format of numbers is.
static bool isSameMeasurement(const std::string& one, const std::string& other) {
  const auto read = [](const std::string& state) {
    return state.starts_with("'") ? QMParseNumberLocale(state.substr(1, state.size() - 2)) : std::nullopt;
  };
  const std::optional<double> length = read(one);
  // Two texts that cannot be read as numbers are not the same measurement, though both read as
  // nothing.
  return length && length == read(other);
}

static bool hasNewRow(const ShownPage& before, const ShownPage& now) {
  return std::ranges::any_of(now.controls, [&](const auto& shown) {
    const auto old = before.controls.find(shown.first);
    return shown.second.ends_with("' ") && (old == before.controls.end() || old->second != shown.second);
  });
}

// OK has added what was typed to the rows of a list.
static bool hasTakenTyped(const ShownPage& before, const std::string& rows, const std::string& now) {
  // With "'5'" typed above the rows "'3' ", the list may now be "'5' '3' ": the typed text has
  // become the first row.
  return std::ranges::any_of(before.controls, [&](const auto& shown) {
    return shown.second.ends_with("'") && plainForm(shown.second + " " + rows) == plainForm(now);
  });
}

std::string Differences(const ShownPage& before, const ShownPage& now) {
  std::string all;
  std::vector<std::string> old, fresh;
  for (const auto& [control, state] : before.controls) {
    const auto found = now.controls.find(control);
    // Only controls shown both times are compared; one that has gone or is new makes no
    // difference.
    if (found == now.controls.end()) continue;
    // "1/2", typed as a value, is one, and the text of a formula may say what another operator does.
    const bool isFormula = found->second == "'formula:'" || state == "'formula:'";
    if (found->second == "''" && hasNewRow(before, now)) continue;  // OK has added what was typed.
    if (isFormula || plainForm(found->second) == plainForm(state) || isSameField(found->second, state) ||
        isSameMeasurement(found->second, state) || hasTakenTyped(before, state, found->second))
      continue;
    all += control + ": " + state + " became " + found->second + ", ";
    old.push_back(plainForm(state));
    fresh.push_back(plainForm(found->second));
  }
  // If "1" became "9" in one control and "9" became "1" in another, both lists hold the same
  // values and nothing is reported.
  return std::ranges::is_permutation(old, fresh) ? "" : all;  // The ends of a range change places.
}

}  // namespace vr
