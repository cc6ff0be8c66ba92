/*
 * Runs a modal dialog that fills a parameter's list of default values from a browsed database
 * field or from typed text, and edits the sort order, limits, mask and linked field that go with
 * it. Values move between two lists: available_ holds what can be added, defaults_ what the
 * parameter has. takeLimits reads the limit controls into limits_ and field_.limits; the checks of
 * single values read field_.limits, so it has to run before them. On closing, CanClose takes the
 * limits and drops refused defaults, and TransferData then writes the controls and limits_ back to
 * the settings.
 */
#include "designer/parameters/default_values_dialog.h"

#include "designer/common/field_values.h"
#include "designer/fields/table_combo_boxes.h"
#include "designer/parameters/description_dialog.h"
#include "designer/parameters/value_list_box.h"
#include "designer/parameters/values/limit_text.h"
#include "designer/parameters/values/pick_list.h"
#include "designer/parameters/values/typed_value_controls.h"
#include "designer/parameters/values/value_input.h"
#include "designer/parameters/values/value_text.h"
#include "dialogs/parameters.h"
#include "framework/app/message.h"
#include "framework/dialogs/control_dialog.h"
#include "framework/options/options_store.h"
#include "platform/base/ascii.h"
#include "platform/window/file_dialog.h"
#include "platform/window/message_box.h"
#include "platform/window/wait_cursor.h"
#include "report/definition/report_definition.h"
#include "report/fields/database_field.h"
#include "report/fields/field_manager.h"
#include "text_ids.h"
#include "values/default_format.h"
#include "values/literal.h"
#include "values/typed_text.h"

namespace vr {
namespace {

// The labels of the limit controls for one type. For strings the limits are lengths, for the other
// types in the table they are the ends of a range.
struct LimitWords {
  FieldType type;
  uint32_t box, minimum, maximum;
};
constexpr LimitWords kLimitWords[] = {
    {FieldType::String, textId::lengthLimit, textId::minimumLength, textId::maximumLength},
    {FieldType::Number, textId::rangeLimitedField, textId::minimumValue, textId::maximumValue},
    {FieldType::Currency, textId::rangeLimitedField, textId::minimumValue, textId::maximumValue},
    {FieldType::Date, textId::rangeLimitedField, textId::startDate, textId::endDate},
    {FieldType::Time, textId::rangeLimitedField, textId::startTime, textId::endTime},
    {FieldType::DateTime, textId::rangeLimitedField, textId::startDateTime, textId::endDateTime},
};

// The position in the result is also the row in the combo box, so sortMethod() can turn a row back
// into a method. The same row means different methods for different types: row 3 is
// vrNumericAscending for a number but kEarliestFirst for a date. vrNoSort has to stay first,
// because row 0 is the fallback when no row fits.
std::vector<VRParameterPicklistSortMethod> sortMethodsFor(FieldType type) {
  switch (type) {
    case FieldType::Number:
    case FieldType::Currency:
      return {vrNoSort, vrAlphanumericAscending, vrAlphanumericDescending, vrNumericAscending,
              vrNumericDescending};
    case FieldType::Date:
    case FieldType::Time:
    case FieldType::DateTime:
      return {vrNoSort, vrAlphanumericAscending, vrAlphanumericDescending, kEarliestFirst, kLatestFirst};
    default:
      return {vrNoSort,           vrAlphanumericAscending, vrAlphanumericDescending,
              vrNumericAscending, vrNumericDescending,     kEarliestFirst,
              kLatestFirst};
  }
}

// Whether only the descriptions of values are shown; and whether values are ordered by them.
constexpr ChoiceOf<bool> kDisplays[] = {{textId::pickListDisplays, false},
                                        {textId::pickListDisplays + 1, true}};
constexpr ChoiceOf<bool> kSortKeys[] = {{textId::pickListSortKeys, false},
                                        {textId::pickListSortKeys + 1, true}};

// Counts the digits from the decimal symbol on. With "." as the symbol and 2 places, "12.345" has
// 3 digits there and is refused, while "12.34" passes. Zeros at the end count too, so "1.500" also
// has 3. An empty symbol must be ruled out, since find would report it at position 0 and the
// digits before the point would be counted as decimals.
bool hasTooManyDecimals(std::string_view text) {
  const RDNumericFieldFormatInstance& format = defaultAmountFormat(false);
  const size_t point = text.find(format.decimalSymbol);
  if (format.decimalSymbol.empty() || point == text.npos) return false;
  return std::ranges::count_if(text.substr(point), isAsciiDigit) > format.decimalPlaces;
}

// Numbers and currency amounts have the same values.
FieldType amountAsNumber(FieldType type) {
  return type == FieldType::Currency ? FieldType::Number : type;
}

class DefaultValuesDialog : public TDialog {
 public:
  DefaultValuesDialog(CWnd* parent, RDReportDefinition& report, ParameterDescription& parameter)
      : TDialog(parent, kTemplate),
        report_(report),
        parameter_(parameter),
        type_(parameter.type),
        sortMethods_(sortMethodsFor(type_)) {}

 private:
  using enum defaultValuesDialog::Id;
  static constexpr int kValueColumn = 100;  // as wide as the heading above it, in dialog units
  static constexpr int kMostCharacters = 254;

  // ---- Showing the parameter

  void SetupDialog() override {
    // The steps depend on each other: the type is set before values are shown, the mask control is
    // filled before useMask reads it back, and the rows of the order box exist before showOptions
    // selects one.
    const ParameterSettings& settings = parameter_.settings;
    field_.SetValueType(type_);
    setText(kSample, sample());
    for (ValueInput* input : {&value_, &minimum_, &maximum_}) input->SetType(type_);
    showLimits(settings.limits);
    setText(kMask, settings.editMask);
    useMask();
    // The text ids follow the numbers of the sort methods, not the rows, so a type that skips some
    // methods still gets the right words.
    for (const auto method : sortMethods_)
      control<CComboBox>(kOrder).AddString(resourceText(textId::pickListOrders + uint32_t(method)));
    showOptions({report_, parameter_});
    defaults_.Fill(settings.defaults);
    offerValues();
  }

  // The form in which a date or a time is typed.
  std::string sample() const {
    // Only dates and times have a sample. A DateTime joins both parts with a space, and the other
    // types get an empty text.
    constexpr FLPictureStyle kForPeople{.localized = true};
    const std::string date = FLValue::DateToText(kForPeople);
    const std::string time = FLValue::TimeToText(kForPeople, type_ == FieldType::DateTime);
    if (type_ == FieldType::DateTime) return date + " " + time;
    return type_ == FieldType::Date ? date : type_ == FieldType::Time ? time : "";
  }

  void showLimits(const ParameterLimits& limits) {
    // A Boolean has no limits, so its box stays unticked even if the settings say that limits are
    // enabled.
    setChecked(kLimited, limits.enabled && type_ != FieldType::Boolean);
    minimum_.SetText(LimitText(limits, type_, LimitEnd::Minimum));
    maximum_.SetText(LimitText(limits, type_, LimitEnd::Maximum));
    const auto words = std::ranges::find(kLimitWords, type_, &LimitWords::type);
    // A type without a row in the table, such as Boolean, keeps the labels that the controls have
    // already.
    if (words == std::end(kLimitWords)) return;
    setText(kLimited, resourceText(words->box));
    setText(kMinimumLabel, resourceText(words->minimum));
    setText(kMaximumLabel, resourceText(words->maximum));
  }

  // Also used after an import, when the options come from the list that was read. A method that
  // the type does not offer selects row 0: for a date, vrNumericAscending is not among the 5
  // methods, so the search ends at row 5, which is no row.
  void showOptions(const CPickList& list) {
    const auto row = std::ranges::find(sortMethods_, list.order.method) - sortMethods_.begin();
    control<CComboBox>(kOrder).SetCurSel(row < std::ssize(sortMethods_) ? int(row) : 0);
    // With save false the exchange only writes to the controls. The two locals are there because
    // DDX_Choice takes a variable that it could also fill.
    CDataExchange x{*this, false};
    bool showDescriptionOnly = list.showDescriptionOnly, onDescription = list.order.onDescription;
    DDX_Choice(x, kDisplay, showDescriptionOnly, kDisplays);
    DDX_Choice(x, kSortKey, onDescription, kSortKeys);
  }

  void offerValues() {
    // A Boolean can only be one of two words, so the combo boxes for tables and fields are left
    // alone and there is no link to show.
    if (type_ == FieldType::Boolean) {
      for (const uint32_t word : {textId::booleanWords, textId::booleanWords + 1})
        available_.AddMissing({{FLValue::FromText(type_, resourceText(word)), {}}});
      return;
    }
    // An error is reported, but the boxes are still filled with what there is.
    if (auto e = tables_.LoadTables(&report_.GetFieldManager())) QMReportError(e, this);
    tables_.Fill();
    const std::string& link = parameter_.settings.linkedFieldName;
    RDDatabaseFieldDefinition* linked = nullptr;
    // A name that cannot be found is treated here like no link: the first heading is selected and
    // nothing is browsed.
    if (link.empty() || report_.GetFieldManager().FindDatabaseFieldByName(link, linked)) linked = nullptr;
    const FieldReference held(nullptr, linked, CountedAs::Hold);
    tables_.SetCurSel(linked ? tables_.FindHeading(linked->GetTableAlias()) : 0);
    tables_.OnSelectionChange();
    isLinkShown_ = linked && fields_.SelectField(linked);
    if (isLinkShown_) browse();
  }

  void UpdateControls() override {
    const bool isBoolean = type_ == FieldType::Boolean, isString = type_ == FieldType::String;
    enable({kTableLabel, kBrowseTable, kFieldLabel, kBrowseField}, !isBoolean);
    value_.Show(true);

    enable({kMaskLabel, kMask}, isString);
    // A mask and limits exclude each other, and the mask wins. The box is unticked before
    // isLimited is read, so the minimum and maximum are disabled in the same pass.
    if (hasMask()) setChecked(kLimited, false);
    enable(kLimited, !isBoolean && !hasMask());
    const bool isLimited = isChecked(kLimited);
    enable({kMinimumLabel, kMaximumLabel}, isLimited);
    minimum_.Show(true, isLimited);
    maximum_.Show(true, isLimited);
    enable({kSortKeyLabel, kSortKey}, sortMethod() != vrNoSort);

    // Without a selection row is -1, which disables the buttons that need one. With 3 values and
    // row 2 selected, Up is enabled but Down is not, because 2 is not less than 3 - 1.
    const int row = defaults_.GetCurSel(), count = defaults_.GetCount();
    enable(kAddAll, available_.GetCount() > 0);
    enable({kRemove, kDescribe}, row >= 0);
    enable(kRemoveAll, count > 0);
    enable(kUp, row > 0);
    enable(kDown, row >= 0 && row < count - 1);
  }

  // ---- What the user does

  intptr_t OnMessage(const Msg& m) override {
    switch (m.key()) {
      case command(kBrowseTable, CBN_SELCHANGE):
      case command(kBrowseField, CBN_SELCHANGE): browse(); return 0;
      case command(kAvailable, LBN_SELCHANGE): takeOver(available_.GetCurSel()); return 0;
      // A value can come from the edit field or from the date and time pickers. Each change looks
      // for the new value among the available ones.
      case command(kValue, EN_CHANGE):
      case notify(kValueDate, DTN_DATETIMECHANGE):
      case notify(kValueTime, DTN_DATETIMECHANGE): selectTyped(); return 0;
      case command(kMask, EN_CHANGE): useMask(); return 0;
      case command(kAdd): addValue(); return 0;
      case command(kAddAll): addAll(); return 0;
      case command(kRemove): removeValue(); return 0;
      case command(kRemoveAll): removeAll(); return 0;
      case command(kUp): defaults_.Move(defaults_.GetCurSel(), -1); return 0;
      case command(kDown): defaults_.Move(defaults_.GetCurSel(), 1); return 0;
      case command(kDescribe): describe(); return 0;
      case command(kImport): importFile(); return 0;
      case command(kExport): exportFile(); return 0;
    }
    return TDialog::OnMessage(m);
  }

  // Offers the values of the chosen field, as far as the parameter can have them.
  void browse() {
    // The list is emptied and hasAll_ set back first, so that nothing of the field browsed before
    // remains if there is no field now or reading it fails.
    available_.Fill({});
    hasAll_ = true;
    RDFieldDefinition* field = fields_.GetSelectedField();
    if (!field) return value_.SetText("");
    BrowsedValues values;
    const CWaitCursor waiting;
    // There is no return after an error or a cancelled read: the values that arrived until then
    // are still offered.
    if (auto e = ReadFieldValues(*field, {}, values, &hasAll_)) QMReportUnlessCancelled(e, this);
    std::vector<ParameterDefault> offered;
    for (BrowsedValue& found : values) {
      // The members of a cube are only texts.
      bool isValue = !found.value.IsNull() && amountAsNumber(field->GetValueType()) == amountAsNumber(type_);
      // A value of another type gets a second chance through its text. For a number parameter, the
      // text "12" of a string field is offered as the number 12, while "abc" is left out.
      // ReadParameterValueText can still set isValue to false.
      if (!isValue && IsValidParameterValueText(type_, found.text))
        found.value = ReadParameterValueText(type_, found.text, isValue);
      if (isValue) offered.push_back({std::move(found.value), {}});
    }
    available_.AddMissing(offered);
  }

  void takeOver(int row) {
    // Row -1 is normal here: addValue passes on the selection that is left after it took a value
    // out, and there may be none.
    if (row < 0) return;
    value_.SetText(ParameterValueText(type_, available_.GetValues().at(size_t(row)).value));
    // Comes after SetText, because a change of the edit field sends EN_CHANGE and selectTyped may
    // then select another row or none.
    available_.SetCurSel(row);
  }

  // With a mask the text has to come from field_, which knows the mask. Without one, value_ also
  // covers the pickers for dates and times.
  std::string typedText() const {
    return field_.GetEditMask().empty() ? value_.GetText() : field_.GetValueText();
  }

  // Keeps the selection in step with the typing. The text is normalised before the search, and one
  // that is no value of the type clears the selection.
  void selectTyped() {
    std::string text = typedText();
    available_.SetCurSel(NormalizeParameterValueText(type_, text) ? available_.Find(text) : -1);
  }

  // ---- Default values

  void addValue() {
    // Must come first: it sets the limits by which ValidateControlText checks the value below.
    if (!takeLimits()) return;
    // A date or time that was picked goes into the hidden field too, which checks it below.
    field_.SetText(value_.GetText());
    std::string text = typedText();
    // The value is looked up twice. If the text as typed is not in the list, it is read as a value
    // and the text of that value is looked up, which can find the same number typed in another
    // form. A row found either way is later taken out of available_, so that the value is not in
    // both lists.
    int row = available_.Find(text);
    ParameterDefault added;
    if (row >= 0) {
      added = available_.GetValues()[size_t(row)];
    } else if (auto value = readTyped(text)) {
      added.value = std::move(*value);
      row = available_.Find(ParameterValueText(type_, added.value));
    } else {
      return value_.SetFocus();
    }
    if (!field_.ValidateControlText()) return value_.SetFocus();

    addDefaults({std::move(added)});
    defaults_.SetCurSel(defaults_.GetCount() - 1);
    // A value that was only typed has no row to take out. Otherwise the value that is selected
    // after Take moves into the input, so that pressing Add again adds that one.
    if (row < 0) return;
    available_.Take(row);
    takeOver(available_.GetCurSel());
  }

  // Tells the user what is wrong with a text that is no value.
  std::optional<ValueBytes> readTyped(const std::string& text) {
    // Two checks in a row: the text must look like a value, and reading it must succeed as well,
    // since ReadParameterValueText can reset isValue. Both failures end in the same message.
    bool isValue = IsValidParameterValueText(type_, text);
    ValueBytes value;
    if (isValue) value = ReadParameterValueText(type_, text, isValue);
    if (!isValue) {
      ShowParameterValueTypeError(this, GetWindowText(), type_);
      return {};
    }
    if (!IsNumericType(type_) || !hasTooManyDecimals(text)) return value;
    tell(QMFormatMessage(textId::tooManyDecimals, defaultAmountFormat(false).decimalPlaces).value_or(""));
    return {};
  }

  // A value that is there already gets a new place, without its description.
  void addDefaults(std::vector<ParameterDefault> added) {
    // Works on a copy and fills the list anew. The order given to Merge has only the type; the
    // sort method that the user chose comes in later, in pickList().
    std::vector<ParameterDefault> all = defaults_.GetValues();
    PickListOrder{.type = type_}.Merge(all, std::move(added));
    defaults_.Fill(std::move(all));
  }

  void addAll() {
    if (!takeLimits()) return;
    std::vector<ParameterDefault> added, left;
    // Splits the offered values by the limits or the mask. With a range from 1 to 10, an offered 5
    // moves to the defaults and a 12 stays available. If none is accepted, both lists stay as they
    // are.
    for (const ParameterDefault& offered : available_.GetValues())
      (isAccepted(offered) ? added : left).push_back(offered);
    if (added.empty()) return tell(resourceText(textId::noValuesAdded));
    addDefaults(std::move(added));
    available_.Fill(std::move(left));
    // browse() only noted that the field has more values than were read. The user hears of it
    // here, where "all" would otherwise be misleading.
    if (!hasAll_) tell(resourceText(kMoreValuesThanRead));
  }

  void removeValue() {
    // Needs a selected row, which UpdateControls ensures by enabling the button only then. The
    // description is cleared because available values have none.
    ParameterDefault removed = defaults_.Take(defaults_.GetCurSel());
    removed.description.clear();
    available_.AddMissing({std::move(removed)});
  }

  void removeAll() {
    // The values are copied before Fill empties the list, since they are needed again for
    // available_.
    std::vector<ParameterDefault> removed = defaults_.GetValues();
    for (ParameterDefault& entry : removed) entry.description.clear();
    defaults_.Fill({});
    available_.AddMissing(removed);
  }

  void describe() {
    // The button is enabled only while a row is selected; without one, -1 would turn into a huge
    // index. The answer can name another row than this one, because the user may type a different
    // value.
    const size_t row = size_t(defaults_.GetCurSel());
    std::vector<std::string> texts;
    for (const ParameterDefault& entry : defaults_.GetValues())
      texts.push_back(ParameterValueText(type_, entry.value));
    if (auto answer = defineDescription(this, type_, texts, {row, defaults_.GetValues()[row].description}))
      defaults_.Describe(int(answer->value), std::move(answer->description));
  }

  // ---- Limits and mask

  bool hasMask() const { return type_ == FieldType::String && !text(kMask).empty(); }

  // Runs at each change of the mask. For types other than String hasMask() is false, so field_
  // gets an empty mask and the general limit on characters applies.
  void useMask() {
    field_.SetEditMask(hasMask() ? text(kMask) : "");
    if (field_.GetEditMask().empty()) field_.LimitText(kMostCharacters);
  }

  // False: the user was told what is wrong with them. They are checked only while their box is ticked.
  bool takeLimits() {
    // Starts from the stored limits, so that unticking the box only turns them off and keeps their
    // ends. Both ends are read first and then checked as a pair. After a fault limits_ and
    // field_.limits are still the old ones, since they are assigned only at the end.
    ParameterLimits limits = parameter_.settings.limits;
    if (isChecked(kLimited)) {
      for (const LimitEnd end : {LimitEnd::Minimum, LimitEnd::Maximum}) {
        ValueInput& input = end == LimitEnd::Minimum ? minimum_ : maximum_;
        if (const auto fault = SetLimitText(limits, type_, end, input.GetText()))
          return refuse(*fault, input);
      }
      if (const auto fault = CheckLimits(limits, type_)) return refuse(*fault, minimum_);
    }
    limits.enabled = isChecked(kLimited);
    limits_ = limits;
    // The two can differ: limits_ is what gets saved, field_.limits is what values are checked
    // against.
    field_.limits = limits;
    if (hasMask()) field_.limits = {.enabled = true};  // A mask wants a text, but says itself how long it is.
    return true;
  }

  // ValidateText returns something when the text is refused, unlike ValidateControlText, which
  // returns true when all is well. Without limits and mask each value is accepted. The answer is
  // only as current as the last takeLimits().
  bool isAccepted(const ParameterDefault& entry) const {
    return !field_.limits.enabled || !field_.ValidateText(ParameterValueText(type_, entry.value));
  }

  void tell(const std::string& message) { QMMessageBox(this, message, GetWindowText(), MB_ICONEXCLAMATION); }
  // Returns false so that takeLimits can pass the result straight on.
  bool refuse(const std::string& message, ValueInput& input) {
    tell(message);
    input.SetFocus();
    return false;
  }

  // ---- The pick list

  VRParameterPicklistSortMethod sortMethod() const {
    // No selection gives a negative row, which becomes row 0 and so vrNoSort.
    return sortMethods_.at(size_t(std::max(selectedRow(kOrder), 0)));
  }

  // Builds the list from the present state of the controls. The order is given before the values
  // are added, and a choice that is not made counts as false.
  CPickList pickList() const {
    CPickList list({.type = type_,
                    .method = sortMethod(),
                    .onDescription = chosen(kSortKey, kSortKeys).value_or(false),
                    .compare = report_.GetStringCompare()},
                   chosen(kDisplay, kDisplays).value_or(false));
    list.Add(defaults_.GetValues());
    return list;
  }

  std::optional<std::string> chooseFile(bool open) {
    CFileDialog dialog(open, "txt", {}, open ? OFN_FILEMUSTEXIST : OFN_OVERWRITEPROMPT,
                       resourceText(textId::textFiles) + "|*.txt||", this);
    dialog.title = resourceText(open ? textId::importPickList : textId::exportPickList);
    dialog.initialFolder = GetExportDirectory();
    if (dialog.DoModal() != IDOK) return {};
    return dialog.GetPathName();
  }

  void importFile() {
    const auto path = chooseFile(true);
    if (!path) return;
    // The import works on a separate list, so a file that cannot be read leaves the dialog
    // unchanged. The options are shown again because they are part of the list.
    CPickList list = pickList();
    if (auto e = list.ImportFile(*path)) return QMReportError(e, this);
    showOptions(list);
    defaults_.Fill(std::move(list.values));
  }

  void exportFile() {
    const auto path = chooseFile(false);
    if (!path) return;
    if (auto e = pickList().ExportFile(*path)) QMReportError(e, this);
  }

  // ---- The end

  bool CanClose() override { return takeLimits() && dropRefusedDefaults(); }

  // Limits or a mask may have changed since the values were added, so all of them are checked
  // again. Equal sizes mean that nothing was refused. If the user cancels, the dialog stays open
  // with its defaults untouched; Cancel is the default button.
  bool dropRefusedDefaults() {
    std::vector<ParameterDefault> kept = defaults_.GetValues();
    std::erase_if(kept, [&](const ParameterDefault& entry) { return !isAccepted(entry); });
    if (kept.size() == defaults_.GetValues().size()) return true;
    if (QMMessageBox(this, resourceText(textId::askLoseDefaultValues), GetWindowText(),
                     MB_OKCANCEL | MB_DEFBUTTON2 | MB_ICONEXCLAMATION) != IDOK)
      return false;
    defaults_.Fill(std::move(kept));
    return true;
  }

  bool TransferData(bool save) override {
    // SetupDialog has filled the controls already, so only saving is left to do.
    if (!save) return true;
    ParameterSettings& settings = parameter_.settings;
    settings.limits = limits_;
    if (type_ == FieldType::String) settings.editMask = text(kMask);
    // A field that the database lacks now stays linked.
    if (const RDFieldDefinition* field = fields_.GetSelectedField()) {
      settings.linkedFieldName = field->GetFormulaName();
    } else if (isLinkShown_) {
      settings.linkedFieldName.clear();
    }

    // Ordering again would exchange values with equal descriptions.
    CPickList list = pickList();
    // showDescriptionOnly is not compared, as it does not affect the order; a change of it is
    // still saved, because it comes from the new list in either case.
    const bool isSame = defaults_.GetValues() == settings.defaults &&
                        list.order.method == settings.sortMethod &&
                        list.order.onDescription == settings.sortOnDescription;
    if (isSame) list.values = settings.defaults;
    list.CopyTo(settings);
    return true;
  }

  RDReportDefinition& report_;
  ParameterDescription& parameter_;
  // Has to stay above sortMethods_: members are initialised in this order, and sortMethodsFor
  // reads type_.
  const FieldType type_;
  const std::vector<VRParameterPicklistSortMethod> sortMethods_;
  ParameterLimits limits_;
  // The combo boxes have shown the linked field. If they show none in the end, the user has removed the link.
  bool isLinkShown_ = false;
  bool hasAll_ = true;  // of the values of the field that is browsed

  // Declared before tables_, which receives it in its constructor.
  VTableFieldComboBox fields_{this, kBrowseField};
  VTableComboBox tables_{this, kBrowseTable, fields_};
  // Shares the control kValue with value_. This one knows the mask and the limits; value_ switches
  // between the edit field and the pickers.
  ControlObject<TypedValueEdit> field_{this, kValue};
  ValueListBox available_{this, kAvailable, type_}, defaults_{this, kDefaults, type_, kValueColumn};
  ValueInput value_{*this, {.field = kValue, .date = kValueDate, .time = kValueTime}};
  ValueInput minimum_{*this, {.field = kMinimum, .date = kMinimumDate, .time = kMinimumTime}};
  ValueInput maximum_{*this, {.field = kMaximum, .date = kMaximumDate, .time = kMaximumTime}};
};

}  // namespace

// The parameter is passed by value and the dialog changes that copy, so the caller's own one is
// not affected.
std::optional<ParameterDescription> askForDefaultValues(CWnd* parent, RDReportDefinition& report,
                                                        ParameterDescription parameter) {
  if (DefaultValuesDialog(parent, report, parameter).DoModal() != IDOK) return {};
  return parameter;
}

}  // namespace vr
