// A page whose controls show the values of formats. What differs between such pages is a table:
//
//   namespace time_page {  // of the file's own, for the short names
//   using namespace format_rows;
//   using enum TimeAttribute;
//   using V = RDTimeFieldFormatInstance;
//   constexpr FormatRow<V> kRows[] = {
//       radio<&V::timeBase>({k12Hour, k24Hour}).formula(16811, TimeBase, 12).leavesSystemDefault(),
//       choice<&V::hourType>(kHour, {21332, 3}).formula(16715, HourType, 13).leavesSystemDefault(),
//       text<&V::amString>(kAm).formula(16713, AmString, kTextAttribute).leavesSystemDefault(),
//   };
//   }
//
// A row writes its value when the user changes its control, and at no other time. So a stored value that the
// control cannot show stays as it is. After each change all rows show their values again: a page sees at once
// what its format has made of others.
#pragma once
#include <array>
#include <span>
#include <variant>

#include "designer/format/formula_buttons.h"
#include "framework/dialogs/property_sheet.h"

namespace vr {

class VColorComboBox;

// A control and what belongs to it, whatever it shows.
struct RowControls {
  enum Kind : uint8_t {
    Check,           // 0 or 1
    Choice,          // the number of a row; the control shows none for a number that it lacks
    Radio,           // the number of a button
    Colour,          // a VColorComboBox, which the page makes
    OptionalColour,  // a check box, and behind it such a combo box; unchecked: kNoColour
    Text,
    Number,  // An edit. What it cannot be while the user types is refused when the page is left.
  };
  Kind kind = Check;
  std::array<uint16_t, 3> ids{};  // 0: no more
  uint16_t firstText = 0;         // of a choice; the others follow it
  uint16_t count = 0;             // of those texts; of the characters that a text may have, 0: any number
  int32_t most = 0;               // of a number
  uint16_t formulaButton = 0;
  uint8_t attribute = 0;
  int32_t resultKind = 0;
  bool endsSystemDefault = false;
  bool firstShowsUnknown = false;
};
using RowValue = std::variant<int32_t, std::string>;

template <class V>
struct FormatRow : RowControls {
  RowValue (*get)(const V&) = nullptr;
  void (*set)(V&, const RowValue&) = nullptr;

  // The button for the attribute's formula, and what that must answer (FormulaButtons::Add).
  template <class A>
  constexpr FormatRow formula(uint16_t button, A ofAttribute, int32_t result) const {
    FormatRow row = *this;
    row.formulaButton = button;
    row.attribute = uint8_t(ofAttribute);
    row.resultKind = result;
    return row;
  }
  // Changing the control calls LeaveSystemDefault.
  constexpr FormatRow leavesSystemDefault() const {
    FormatRow row = *this;
    row.endsSystemDefault = true;
    return row;
  }
  // The list shows its first row, not none, for a number that it lacks.
  constexpr FormatRow showsFirstForUnknown() const {
    FormatRow row = *this;
    row.firstShowsUnknown = true;
    return row;
  }
  // For a value that is no plain member:
  //   .through([](const V& v) -> RowValue { return v.roundingType - 1; },
  //            [](V& v, const RowValue& n) { v.SetRoundingType(std::get<int32_t>(n) + 1); })
  constexpr FormatRow through(RowValue (*read)(const V&), void (*write)(V&, const RowValue&)) const {
    FormatRow row = *this;
    row.get = read;
    row.set = write;
    return row;
  }
};

struct ChoiceTexts {
  uint16_t first, count;
};

// What the rows of a table are made by.
namespace format_rows {

template <class V, class T>
V classOf(T V::*);
template <class V, class T>
T typeOf(T V::*);

template <auto Member>
constexpr auto rowOf(const RowControls& controls) {
  using V = decltype(classOf(Member));
  using T = decltype(typeOf(Member));
  FormatRow<V> row{controls};
  row.get = [](const V& v) -> RowValue {
    if constexpr (std::is_same_v<T, std::string>)
      return v.*Member;
    else
      return int32_t(v.*Member);
  };
  row.set = [](V& v, const RowValue& value) {
    if constexpr (std::is_same_v<T, std::string>)
      v.*Member = std::get<std::string>(value);
    else
      v.*Member = T(std::get<int32_t>(value));
  };
  return row;
}

template <auto Member>
constexpr auto check(uint16_t id) {
  return rowOf<Member>({RowControls::Check, {id}});
}
// A row for a flag that is stored as the opposite of what the check box says.
template <auto Member>
constexpr auto invertedCheck(uint16_t id) {
  using V = decltype(classOf(Member));
  return check<Member>(id).through([](const V& v) -> RowValue { return int32_t(!(v.*Member)); },
                                   [](V& v, const RowValue& on) { v.*Member = !std::get<int32_t>(on); });
}
template <auto Member>
constexpr auto choice(uint16_t id, ChoiceTexts texts) {
  return rowOf<Member>({RowControls::Choice, {id}, texts.first, texts.count});
}
template <auto Member>
constexpr auto radio(std::array<uint16_t, 3> buttons) {
  return rowOf<Member>({RowControls::Radio, buttons});
}
template <auto Member>
constexpr auto colour(uint16_t id) {
  return rowOf<Member>({RowControls::Colour, {id}});
}
template <auto Member>
constexpr auto optionalColour(uint16_t check, uint16_t id) {
  return rowOf<Member>({RowControls::OptionalColour, {check, id}});
}
template <auto Member>
constexpr auto text(uint16_t id, uint16_t mostCharacters = 0) {
  return rowOf<Member>({RowControls::Text, {id}, 0, mostCharacters});
}
// A whole number from 0 on.
template <auto Member>
constexpr auto number(uint16_t id, int32_t most = std::numeric_limits<decltype(typeOf(Member))>::max()) {
  return rowOf<Member>({RowControls::Number, {id}, 0, 0, most});
}

}  // namespace format_rows

class FormatRowsPage : public QMPropertyPage {
 public:
  explicit FormatRowsPage(uint16_t templateId);
  ~FormatRowsPage() override;

 protected:
  // Shows a format, or any other values, which must outlive the page's window. Call it before the page opens,
  // or UpdateData(false) afterwards.
  template <class V, class A>
  void AddRows(RDFormat<V, A>& format, std::type_identity_t<std::span<const FormatRow<V>>> rows) {
    for (const FormatRow<V>& row : rows) {
      rows_.push_back({&row, [&format, &row] { return row.get(*format); },
                       [&format, &row](const RowValue& value) { row.set(format.edit(), value); }, &format});
      if (row.formulaButton) formulas_.Add(row.formulaButton, format, A(row.attribute), row.resultKind);
    }
  }
  template <class V>
  void AddRows(V& values, std::type_identity_t<std::span<const FormatRow<V>>> rows) {
    for (const FormatRow<V>& row : rows)
      rows_.push_back({&row, [&values, &row] { return row.get(values); },
                       [&values, &row](const RowValue& value) {
                         row.set(values, value);
                       }});
  }
  void ClearRows();

  // The next two functions are called when the user has changed the control of a row, and its value is
  // written.
  virtual void LeaveSystemDefault() {}
  virtual void OnRowChanged(uint16_t control) {}
  // Called first, also when the user has chosen what the format has already.
  virtual void OnAttributeChosen(const RDFormatOptionsBase&, uint8_t attribute) {}

  // An override calls its base.
  intptr_t OnMessage(const Msg&) override;
  bool OnInitDialog() override;
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;

  FormulaButtons formulas_{*this};

 private:
  struct Row {
    const RowControls* controls;
    std::function<RowValue()> get;
    std::function<void(const RowValue&)> set;
    const RDFormatOptionsBase* format = nullptr;
  };
  void showValue(const Row&);
  RowValue chosenValue(const Row&, uint16_t control) const;

  std::vector<Row> rows_;
  std::vector<std::unique_ptr<VColorComboBox>> colourCombos_;
};

}  // namespace vr
