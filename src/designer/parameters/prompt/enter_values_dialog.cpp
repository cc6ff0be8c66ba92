/*
 * Asks for parameter values in a modal dialog that shows one parameter, or one group of booleans,
 * at a time. showParameter loads it into entered_, the fields and the list; the buttons change
 * entered_ and the list in step; storeParameter writes entered_ back before another parameter is
 * shown or the dialog closes. What is edited are copies, which PromptForParameterValues copies
 * back after OK. EnterParameterValues is the entry for the database side and, where there is no
 * display, reports the parameters to be asked for as errors.
 */
#include "designer/parameters/prompt/enter_values_dialog.h"

#include <algorithm>

#include "database/access/database_dialogs.h"
#include "designer/parameters/prompt/prompted_parameters.h"
#include "designer/parameters/values/offered_value_input.h"
#include "dialogs/parameters.h"
#include "framework/app/message.h"
#include "framework/dialogs/control_dialog.h"
#include "platform/window/application.h"
#include "platform/window/message_box.h"
#include "report/definition/report_definition.h"
#include "report/fields/pick_list_order.h"
#include "text_ids.h"

namespace vr {
namespace {

using Range = DSPromptingVarValue::Range;

// A value in the list. One of a boolean group is the number of a member that is true.
struct EnteredValue {
  // A single value stands at both bounds, so range.start can be read for either kind. The
  // comparison takes in the bounds, their flags and isRange: [1, 5] and [1, 5) are two entries.
  Range range;
  bool isRange = false;
  bool operator==(const EnteredValue&) const = default;
};

EnteredValue discreteValue(const ValueBytes& value) {
  return {{value, value, DSPromptingVarValue::kBothBoundsIncluded}, false};
}
ValueBytes memberNumber(size_t member) {
  return ValueBytes::Of(uint16_t(member));
}

// A range as a user enters it. The object model leaves a value at an open end.
Range withoutOpenEnd(Range range) {
  // A range with just one open end is put into the form that enteredRange builds, with no value
  // and no include flag there, so that addToList can recognize it. With no lower bound and 10 as
  // the upper one, start is emptied and vrRangeIncludeLowerBound removed, while
  // vrRangeNoLowerBound stays. With both ends open, or neither, the range is returned as it came.
  const bool isFromStart = range.info & vrRangeNoLowerBound, isToEnd = range.info & vrRangeNoUpperBound;
  if (isFromStart == isToEnd) return range;
  (isFromStart ? range.start : range.end) = ValueBytes();
  range.info &= ~(isFromStart ? vrRangeIncludeLowerBound : vrRangeIncludeUpperBound);
  return range;
}

// A member without a value of its own counts as its first default says, and as false if it has
// none.
bool isTrue(const DSPromptingVarValue& value) {
  const void* given = value.GetDiscreteValue(0);
  if (!given)
    if (const ValueBytes* byDefault = value.GetField()->GetNthDefaultValue(0)) given = byDefault->data();
  return given && valueAs<uint16_t>(given) != 0;
}

class EnterParameterValuesDialog : public TDialog {
 public:
  EnterParameterValuesDialog(CWnd* parent, std::vector<PromptedParameter> parameters)
      : TDialog(parent, kTemplate), parameters_(std::move(parameters)) {}

 private:
  using enum enterValuesDialog::Id;
  struct Bound {
    uint16_t field, label, includes, isOpen;  // the ids of controls
    uint8_t included, open;                   // VRRangeInfo
  };
  static constexpr Bound kBounds[] = {
      {kStart, kStartLabel, kIncludesStart, kNoLower, vrRangeIncludeLowerBound, vrRangeNoLowerBound},
      {kEnd, kEndLabel, kIncludesEnd, kNoUpper, vrRangeIncludeUpperBound, vrRangeNoUpperBound},
  };

  const PromptedParameter& parameter() const { return parameters_[shown_]; }
  FieldType type() const { return parameter().field().GetValueType(); }
  OfferedValueInput& inputOf(const Bound& bound) { return bound.field == kStart ? start_ : end_; }

  // ---- Showing a parameter

  void SetupDialog() override {
    control<CListBox>(kList).SetTabStops({kEndColumn});
    for (const PromptedParameter& one : parameters_) control<CListBox>(kParameters).AddString(one.name);
    if (!parameters_.empty()) showParameter(0);
    focusSet_ = !parameters_.empty();
  }

  void showParameter(size_t index) {
    shown_ = index;
    control<CListBox>(kParameters).SetCurSel(int(index));
    // The order matters: the boxes for null and for the defaults are set first, because showValues
    // relies on both. The bounds start out included and closed, and showValues corrects them from
    // the stored range. proposed_ is taken only when the fields are filled, as storeParameter
    // compares with it.
    setChecked(kIsNull, parameter().MayBeNull() && parameter().value().IsNullValue());
    setChecked(kFromDefaults, !parameter().settings().defaults.empty());
    for (const Bound& bound : kBounds) {
      setChecked(bound.includes, true);
      setChecked(bound.isOpen, false);
    }
    if (parameter().IsGroup())
      showGroup();
    else
      showValues();
    showList();
    proposed_ = textsOfFields();
    UpdateControls();
    (parameter().TakesDiscreteValues() ? discrete_ : start_).SetFocus();
  }

  void showGroup() {
    const bool isExclusive = parameter().settings().exclusiveGroup;
    setText(kPrompt,
            resourceText(isExclusive ? textId::trueGroupParameterNeeded : textId::trueGroupParametersNeeded));
    setText(kDiscreteLabel, resourceText(textId::booleanParameterLabel));
    setText(kListHeading, resourceText(textId::trueParametersHeading));

    memberTexts_ = parameter().GetMemberTexts();
    std::vector<OfferedValue> choices;
    entered_.clear();
    for (size_t i = 0; i < memberTexts_.size(); ++i) {
      choices.push_back({memberNumber(i), memberTexts_[i], memberTexts_[i]});
      if (isTrue(*parameter().members[i])) entered_.push_back(discreteValue(memberNumber(i)));
    }
    discrete_.SetChoices(std::move(choices));
    // An exclusive group has no list, so its field shows the first true member, or member 0 if
    // none is true. If several are stored as true, takeFields leaves just the chosen one.
    discrete_.SetValue(isExclusive && !entered_.empty() ? entered_.front().range.start : memberNumber(0));
  }

  void showValues() {
    setText(kPrompt, parameter().settings().prompt);
    setText(kDiscreteLabel, resourceText(textId::discreteValueLabel));
    setText(kListHeading, resourceText(!parameter().TakesRanges()          ? textId::valueHeading
                                       : parameter().TakesDiscreteValues() ? textId::valueOrRangeHeading
                                                                           : textId::rangeHeading));
    readValues();
    for (OfferedValueInput* input : {&discrete_, &start_, &end_}) input->SetParameter(parameter().field());
    pickOrChoose();
    if (isChecked(kIsNull)) return;

    const auto& defaults = parameter().settings().defaults;
    // The fields propose the first entry, or else the first default value: with a default of 5 and
    // no entry, both bounds show 5 and are included. An open bound has no value, so its field gets
    // the default too, ready for when the user closes it.
    const ValueBytes first = defaults.empty() ? ValueBytes() : defaults.front().value;
    const Range range = entered_.empty() ? discreteValue(first).range : entered_.front().range;
    discrete_.SetValue(range.start.IsNull() ? first : range.start);
    for (const Bound& bound : kBounds) {
      const ValueBytes& value = bound.field == kStart ? range.start : range.end;
      inputOf(bound).SetValue(value.IsNull() ? first : value);
      setChecked(bound.isOpen, range.info & bound.open);
      setChecked(bound.includes, range.info & bound.included);
    }
  }

  void readValues() {
    entered_.clear();
    const DSPromptingVarValue& value = parameter().value();
    for (size_t i = 0; i < value.GetDiscreteCount(); ++i)
      entered_.push_back(discreteValue(ValueBytes::Copy(type(), value.GetDiscreteValue(i))));
    for (size_t i = 0; i < value.GetRangeCount(); ++i) {
      const Range range = withoutOpenEnd(*value.GetRange(i));
      // Where single values are allowed, a range from 5 to 5 with both bounds included becomes the
      // value 5, and goes back through AddValue. A parameter for ranges alone keeps it as a range.
      const bool isDiscrete = parameter().TakesDiscreteValues() && range == discreteValue(range.start).range;
      entered_.push_back({range, !isDiscrete});
    }
  }

  void showList() {
    auto& list = control<CListBox>(kList);
    list.ResetContent();
    if (parameter().TakesList())
      for (const EnteredValue& value : entered_) list.AddString(listTextOf(value));
  }

  std::string listTextOf(const EnteredValue& value) const {
    if (parameter().IsGroup()) return memberTexts_[valueAs<uint16_t>(value.range.start.data())];
    // Always as many, so that nobody sees how long the password is.
    if (isPasswordMask(parameter().settings().editMask)) return std::string(8, '*');
    if (value.isRange) return RangeListText(type(), value.range, kEndColumn);
    return ParameterValueText(type(), value.range.start);
  }

  void UpdateControls() override {
    // While null is checked, place disables what it shows. The null box itself does not go through
    // place, or the user could not uncheck it again.
    const bool isAsked = !parameters_.empty(), mayEnter = isAsked && !isChecked(kIsNull);
    const bool hasDiscrete = isAsked && parameter().TakesDiscreteValues();
    const bool hasRange = isAsked && parameter().TakesRanges();
    const bool hasList = isAsked && parameter().TakesList();
    const auto place = [&](uint16_t id, bool shown, bool enabled = true) {
      show(id, shown);
      enable(id, mayEnter && enabled);
    };
    show(kIsNull, isAsked && parameter().MayBeNull());
    place(kDiscreteLabel, hasDiscrete);
    discrete_.Show(hasDiscrete, mayEnter);
    place(kAddDiscrete, hasDiscrete && hasList, !discrete_.IsEmpty());
    place(kFromDefaults, isAsked && mayPickOrChoose());
    place(kLineBetween, hasDiscrete && hasRange);

    bool hasBounds = true;
    for (const Bound& bound : kBounds) {
      const bool isOpen = isChecked(bound.isOpen);
      place(bound.label, hasRange);
      inputOf(bound).Show(hasRange, mayEnter && !isOpen);
      place(bound.includes, hasRange, !isOpen);
      place(bound.isOpen, hasRange);
      hasBounds &= isOpen || !inputOf(bound).IsEmpty();
    }
    place(kAddRange, hasRange && hasList, hasBounds);
    for (const uint16_t id : {kLineAboveList, kListHeading, kList}) place(id, hasList);
    place(kDelete, hasList, selectedRow(kList) >= 0);
  }

  // ---- What the user does

  intptr_t OnMessage(const Msg& m) override {
    switch (m.key()) {
      case command(kParameters, LBN_SELCHANGE): changeParameter(); return 0;
      case command(kIsNull): clearValues(); return 0;
      case command(kFromDefaults): pickOrChoose(); return 0;
      case command(kDiscrete, CBN_SELCHANGE): discrete_.TakeChoice(); return 0;
      case command(kStart, CBN_SELCHANGE): start_.TakeChoice(); return 0;
      case command(kEnd, CBN_SELCHANGE): end_.TakeChoice(); return 0;
      case command(kAddDiscrete): addDiscrete(); return 0;
      case command(kAddRange): addRange(); return 0;
      case command(kDelete): deleteValue(); return 0;
    }
    // Opening a bound also unchecks its inclusion, and closing it checks that again. The message
    // still goes on to TDialog.
    for (const Bound& bound : kBounds)
      if (m.key() == command(bound.isOpen)) setChecked(bound.includes, !isChecked(bound.isOpen));
    return TDialog::OnMessage(m);
  }

  void changeParameter() {
    const int chosen = selectedRow(kParameters);
    if (chosen < 0 || size_t(chosen) == shown_) return;
    // The list box has already moved its selection. If the shown parameter can't be stored, the
    // selection goes back, so that it matches shown_ again.
    if (storeParameter(Moment::Leaving))
      showParameter(size_t(chosen));
    else
      control<CListBox>(kParameters).SetCurSel(int(shown_));
  }

  void clearValues() {
    // Only checking the box empties the fields and the list. Unchecking it leaves them empty; the
    // earlier entries do not come back.
    if (!isChecked(kIsNull)) return;
    for (OfferedValueInput* input : {&discrete_, &start_, &end_}) input->SetValue({});
    entered_.clear();
    showList();
  }

  // Dates and times are picked, unless one of the default values is to be chosen.
  bool mayPickOrChoose() const {
    const ParameterSettings& settings = parameter().settings();
    // With editing disallowed the box is hidden, but showParameter has checked it if there are
    // defaults, so pickOrChoose turns picking off.
    return ValueInput::MayPick(type()) && !settings.defaults.empty() && !settings.disallowEditing;
  }
  void pickOrChoose() {
    for (OfferedValueInput* input : {&discrete_, &start_, &end_})
      input->SetPicking(!isChecked(kFromDefaults));
  }

  // What is typed next is another value, and takes the place of the text in the field.
  void addDiscrete() {
    const auto value = discrete_.GetValue();
    if (!value) return;
    if (addToList(discreteValue(*value))) discrete_.ChooseNext();
    discrete_.SetFocus();
  }

  void addRange() {
    const auto range = enteredRange();
    if (!range) return;
    if (addToList({*range, true})) {
      start_.ChooseNext();
      end_.ChooseNext();
    }
    (isChecked(kBounds[0].isOpen) ? end_ : start_).SetFocus();
  }

  // False: it is there already.
  bool addToList(const EnteredValue& value) {
    auto& list = control<CListBox>(kList);
    const auto known = std::ranges::find(entered_, value);
    if (known != entered_.end()) {
      list.SetCurSel(int(known - entered_.begin()));
      return false;
    }
    // A parameter can take a value or a range, but not several.
    if (!parameter().IsGroup() && !parameter().field().AllowsMultipleValues()) {
      // The new value replaces the old one. entered_ and the rows are emptied together, since
      // deleteValue uses a row as an index into entered_.
      entered_.clear();
      list.ResetContent();
    }
    entered_.push_back(value);
    list.AddString(listTextOf(value));
    list.SetCurSel(list.GetCount() - 1);
    return true;
  }

  void deleteValue() {
    const int row = selectedRow(kList);
    if (row < 0) return;
    entered_.erase(entered_.begin() + row);
    auto& list = control<CListBox>(kList);
    list.DeleteString(row);
    // The row before the deleted one is selected, or the new first row after deleting row 0. With
    // no rows left this gives -1, which selects nothing.
    list.SetCurSel(std::min(std::max(row - 1, 0), list.GetCount() - 1));
  }

  // ---- Taking the values

  std::optional<Range> enteredRange() {
    // An open bound gets its open flag and no value, and its field is not read. From 1, included,
    // with no upper bound, the flags set are vrRangeIncludeLowerBound and vrRangeNoUpperBound.
    Range range;
    for (const Bound& bound : kBounds) {
      if (isChecked(bound.isOpen)) {
        range.info |= bound.open;
        continue;
      }
      const auto value = inputOf(bound).GetValue();
      if (!value) return {};
      (bound.field == kStart ? range.start : range.end) = *value;
      if (isChecked(bound.includes)) range.info |= bound.included;
    }
    if (!isInOrder(range)) {
      QMMessageBoxFmt(this, textId::enterParameterValues, textId::minimumAboveMaximum, MB_ICONEXCLAMATION);
      start_.SetFocus();
      return {};
    }
    return range;
  }

  bool isInOrder(const Range& range) const {
    // An open end is in order with anything. Two equal bounds pass below as well, so 5 to 5 can be
    // entered.
    if (range.start.IsNull() || range.end.IsNull()) return true;
    const RDReportDefinition* report = parameter().field().GetReportDefinition();
    // Texts are compared as the report compares them. A parameter may belong to no report, and
    // then QMStrCmp decides.
    const ValueOrder order = ValueOrder::Exact(type(), report ? report->GetStringCompare() : QMStrCmp);
    return order(range.start.data(), range.end.data()) <= 0;
  }

  // What the fields hold, as the only value.
  bool takeFields() {
    // Where both kinds are allowed, the field for a single value wins and the bounds are not read.
    // If there is no value to take, entered_ stays as it was.
    if (parameter().TakesDiscreteValues()) {
      const auto value = discrete_.GetValue();
      if (value) entered_.assign(1, discreteValue(*value));
      return value.has_value();
    }
    const auto range = enteredRange();
    if (range) entered_.assign(1, EnteredValue{*range, true});
    return range.has_value();
  }

  // Only a text can be empty, unless it has a form or limits.
  bool lacksAnswer() {
    const ParameterSettings& settings = parameter().settings();
    const bool mayBeEmpty =
        type() == FieldType::String && !settings.limits.enabled && settings.editMask.empty();
    // An empty text is an answer in itself. A group never lacks one, since a member that is not
    // chosen is false.
    if (parameter().IsGroup() || mayBeEmpty) return false;
    if (parameter().TakesDiscreteValues()) return discrete_.IsEmpty();
    return std::ranges::none_of(
        kBounds, [this](const Bound& bound) { return isChecked(bound.isOpen) || !inputOf(bound).IsEmpty(); });
  }

  std::string textsOfFields() const {
    // The line breaks keep the fields apart: a 1 moved from the first field to the second gives
    // another text.
    return discrete_.GetText() + '\n' + start_.GetText() + '\n' + end_.GetText();
  }

  // A question may be left without an answer for the time being. An empty list gets what the fields hold: what
  // the user has entered there at once, and in the end also what was proposed.
  enum class Moment { Leaving, Closing };
  bool storeParameter(Moment moment) {
    DSPromptingVarValue& value = parameter().value();
    if (isChecked(kIsNull)) {
      value.SetSingleValue(nullptr);
      return true;
    }
    const bool isGroup = parameter().IsGroup();
    // Take a parameter with a list, no rows and a proposed 5. Leaving it untouched stores nothing,
    // so CanClose still finds it unanswered; closing stores the 5. If the user has typed 7
    // instead, leaving stores 7 at once. When the list has rows, the fields no longer count. A
    // group with an empty list is complete: all its members are false.
    const bool isEntered = moment == Moment::Closing || textsOfFields() != proposed_;
    const bool needsFields = !parameter().TakesList() || (isEntered && entered_.empty() && !isGroup);
    if (needsFields && moment == Moment::Leaving && lacksAnswer())
      entered_.clear();
    else if (needsFields && !takeFields())
      return false;
    if (isGroup) {
      storeGroup();
      return true;
    }
    // entered_ replaces all that was stored. It may be empty on leaving, and then the parameter
    // stays unanswered. A nonzero result of AddRange keeps the dialog on this parameter.
    value.RemoveAllValues();
    for (const auto& [range, isRange] : entered_) {
      if (!isRange)
        value.AddValue(range.start.data());
      else if (value.AddRange(range.start.data(), range.end.data(), range.info))
        return false;
    }
    return true;
  }

  void storeGroup() {
    for (size_t i = 0; i < parameter().members.size(); ++i) {
      // A member that is not in entered_ gets an explicit 0. Without a value, isTrue would go by
      // its default the next time.
      const uint16_t isMemberTrue = std::ranges::count(entered_, discreteValue(memberNumber(i))) != 0;
      parameter().members[i]->SetSingleValue(&isMemberTrue);
    }
  }

  // Parameters that were not looked at take what they would have shown. Where that is nothing, the user reads
  // the question before any complaint. The pickers have no date of their own, and go on showing that of
  // another parameter: it counts only when the user has seen it.
  bool CanClose() override {
    if (parameters_.empty()) return true;
    // The shown parameter comes first, with what it proposes. The loop then shows each unanswered
    // one and stores it in the same way. Where it stops, that parameter stays shown, and the next
    // OK stores it here, without the tests of the loop.
    if (!storeParameter(Moment::Closing)) return false;
    for (size_t i = 0; i < parameters_.size(); ++i) {
      if (parameters_[i].IsAnswered()) continue;
      showParameter(i);
      const bool isOfAnother = IsMomentType(type()) && parameter().settings().defaults.empty();
      if (isOfAnother || lacksAnswer() || !storeParameter(Moment::Closing)) return false;
    }
    return true;
  }

  static constexpr int kEndColumn = 116;  // of the list, in dialog units: below its heading

  std::vector<PromptedParameter> parameters_;
  size_t shown_ = 0;
  std::vector<EnteredValue> entered_;     // of the shown parameter, the rows of the list if there is one
  std::vector<std::string> memberTexts_;  // of the shown group
  std::string proposed_;                  // the fields' texts before the user has entered any
  OfferedValueInput discrete_{*this, {.field = kDiscrete, .date = kDiscreteDate, .time = kDiscreteTime}};
  OfferedValueInput start_{*this, {.field = kStart, .date = kStartDate, .time = kStartTime}};
  OfferedValueInput end_{*this, {.field = kEnd, .date = kEndDate, .time = kEndTime}};
};

}  // namespace

bool PromptForParameterValues(CWnd* parent, std::span<DSPromptingVarValue* const> values) {
  // edited has one copy for each value, in the same order, so the copying back goes by index. The
  // copies live on the heap, and their addresses hold while the vector grows. The dialog works on
  // them alone, which is why a cancel changes nothing.
  std::vector<std::unique_ptr<DSPromptingVarValue>> copies;
  std::vector<DSPromptingVarValue*> edited;
  for (const DSPromptingVarValue* value : values)
    edited.push_back(copies.emplace_back(std::make_unique<DSPromptingVarValue>(*value)).get());
  if (EnterParameterValuesDialog(parent, ListPromptedParameters(edited)).DoModal() != IDOK) return false;
  for (size_t i = 0; i < values.size(); ++i) values[i]->CopyFrom(*edited[i]);
  return true;
}

ErrorCode DatabaseDialogs::EnterParameterValues(const std::vector<DSPromptingVarValue*>& values) {
  if (!hasDisplay()) {  // Nobody cancels here: a program is told what it has left out.
    const std::vector<PromptedParameter> asked = ListPromptedParameters(values);
    // The first parameter without an answer gives its name to the error. Even if all have one, the
    // call ends as cancelled as long as there is anything to ask.
    const auto open = std::ranges::find_if_not(asked, &PromptedParameter::IsAnswered);
    if (open != asked.end()) return QMSetError(ErrorCode(textId::parameterWithoutValue), 0, open->name);
    // Null, or what else is proposed for a stored procedure, waits to be confirmed. As after a cancel, the
    // procedure keeps the values that it has.
    if (!asked.empty())
      return QMSetError(error::userCancelled,
                        QMSetError(ErrorCode(textId::parameterWithoutValue), 0, asked.front().name));
  }
  bool isConfirmed = false;
  if (auto e = guarded([&] { isConfirmed = PromptForParameterValues(nullptr, values); })) return e;
  return isConfirmed ? 0 : QMSetError(error::userCancelled);
}

}  // namespace vr
