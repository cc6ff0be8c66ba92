// How values travel between a dialog's controls and its members.
//
//   constexpr ChoiceOf<Order> kOrders[] = {{kTextUp, Order::Up}, {kTextDown, Order::Down}};
//
//   void MyDialog::DoDataExchange(CDataExchange& x) {
//     DDX_Text(x, kName, name_, 40);
//     DDX_Check(x, kEnabled, enabled_);
//     DDX_Number(x, kCopies, copies_, 1, 99);
//     DDX_Choice(x, kOrder, order_, kOrders);
//   }
//
// What refuses a value tells the user why, leaves the member as it was, and ends the exchange by Fail.
#pragma once
#include <algorithm>
#include <concepts>
#include <limits>
#include <span>
#include <string>
#include <type_traits>

#include "platform/window/window.h"

namespace vr {

struct CDataExchange {
  CDialog& dialog;
  bool save;                   // from the controls to the members; else the other way
  CWnd& control(uint16_t id);  // the one that is exchanged now; throws CResourceException when it is missing
  // After the user was told: the control gets the focus, and UpdateData answers false.
  [[noreturn]] void Fail();
  [[noreturn]] void Fail(std::string_view message);  // tells the user first
  // The control that `control` answered last, for Fail.
  HWND last = 0;
};

void DDX_Text(CDataExchange&, uint16_t id, std::string&);
// No more than `mostLength` characters can be typed into the edit or combo box, and a longer text is refused.
void DDX_Text(CDataExchange&, uint16_t id, std::string&, int mostLength);
void DDX_Check(CDataExchange&, uint16_t id, int& state);
void DDX_Check(CDataExchange&, uint16_t id, bool& checked);
void DDX_Radio(CDataExchange&, uint16_t firstOfGroup, int& chosen);  // -1: none
void DDX_LBIndex(CDataExchange&, uint16_t id, int& row);
void DDX_CBIndex(CDataExchange&, uint16_t id, int& row);

// ---- Whole numbers

void exchangeNumber(CDataExchange&, uint16_t id, int64_t& value, int64_t least, int64_t most);

// Refuses what is no whole number from `least` to `most`. A spin control beside the edit gets the same range.
// A disabled edit refuses nothing: without a valid number in it, the member stays as it was.
template <std::integral Number>
void DDX_Number(CDataExchange& x, uint16_t id, Number& value,
                std::type_identity_t<Number> least = std::numeric_limits<Number>::min(),
                std::type_identity_t<Number> most = std::numeric_limits<Number>::max()) {
  static_assert(std::numeric_limits<Number>::digits < 64, "Numbers are exchanged as int64_t.");
  int64_t wide = value;
  exchangeNumber(x, id, wide, least, most);
  value = Number(wide);
}

// ---- One of several values. A value that the table lacks shows as no choice, and no choice leaves the
// member as it was.

template <class Value>
struct ChoiceOf {
  uint16_t id;  // of the text in a list, or of the radio button
  Value value;
};
template <class Value>
using ChoiceTable = std::span<const ChoiceOf<std::type_identity_t<Value>>>;

// A choice is told by its number in the table; -1: none.
void fillChoices(CWnd& list, const std::vector<uint16_t>& textIds, int chosen);
int chosenNumber(CWnd& list);
void exchangeRadios(CDataExchange&, const std::vector<uint16_t>& buttons, int& chosen);

// Calls `exchange` with the table's ids and the number of the value, which it may change.
template <class Value, class Exchange>
void exchangeByTable(Value& value, ChoiceTable<Value> table, Exchange&& exchange) {
  std::vector<uint16_t> ids;
  for (auto& row : table) ids.push_back(row.id);
  auto found = std::ranges::find(table, value, &ChoiceOf<Value>::value);
  int chosen = found == table.end() ? -1 : int(found - table.begin());
  exchange(ids, chosen);
  // As a size_t, -1 is beyond the table.
  if (size_t(chosen) < table.size()) value = table[size_t(chosen)].value;
}

// A combo box or list, which is filled with the table's texts. It may be sorted.
template <class Value>
void DDX_Choice(CDataExchange& x, uint16_t id, Value& value, ChoiceTable<Value> table) {
  exchangeByTable(value, table, [&](const std::vector<uint16_t>& texts, int& chosen) {
    if (x.save)
      chosen = chosenNumber(x.control(id));
    else
      fillChoices(x.control(id), texts, chosen);
  });
}

// Radio buttons, whose ids the table holds.
template <class Value>
void DDX_Radio(CDataExchange& x, Value& value, ChoiceTable<Value> table) {
  exchangeByTable(value, table, [&](const std::vector<uint16_t>& buttons, int& chosen) {
    exchangeRadios(x, buttons, chosen);
  });
}

}  // namespace vr
