/*
 * Asks for the name, type and options of a parameter and turns the answer into a command that
 * creates or edits it. The dialog works on a copy of the description: DoDataExchange moves most
 * settings between it and the controls, while a new type and the default values go into it at
 * once, because other controls depend on them. UpdateControls keeps combinations that cannot work
 * from being chosen, and the save step finally resets what the type has no use for. The Run
 * functions leave the command null if the user cancels or, when editing, changes nothing.
 */
#include "designer/parameters/parameter_dialog.h"

#include <cmath>

#include "designer/parameters/default_values_dialog.h"
#include "designer/parameters/values/value_text.h"
#include "dialogs/parameters.h"
#include "formula/field_names.h"
#include "framework/app/message.h"
#include "framework/base/text.h"
#include "framework/dialogs/dialog.h"
#include "platform/base/enum_size.h"
#include "platform/window/message_box.h"
#include "report/commands/fields/kept_field.h"
#include "report/commands/fields/parameter_commands.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_manager.h"
#include "text_ids.h"
#include "values/typed_text.h"

namespace vr {
namespace {

// Indexed by the number of the mode, so the titles must be in the order of the enumeration. The
// assertion below notices a missing title, but not a wrong order.
constexpr uint32_t kParameterTitles[] = {textId::createParameterField, textId::editParameterField,
                                         textId::editParameterFieldName};
static_assert(std::size(kParameterTitles) == enumSize<ParameterDialogMode>());

constexpr ChoiceOf<FieldType> kParameterTypes[] = {
    {textId::valueTypes, FieldType::Boolean},    {textId::valueTypes + 1, FieldType::Currency},
    {textId::valueTypes + 2, FieldType::Date},   {textId::valueTypes + 3, FieldType::DateTime},
    {textId::valueTypes + 4, FieldType::Number}, {textId::valueTypes + 5, FieldType::String},
    {textId::valueTypes + 6, FieldType::Time},
};

// The combined flag is tested first, because setKind sets rangeValues for that kind too.
VRDiscreteOrRangeKind kindOf(const ParameterSettings& settings) {
  if (settings.discreteAndRangeValues) return vrDiscreteAndRangeValue;
  return settings.rangeValues ? vrRangeValue : vrDiscreteValue;
}
// Sets all three flags from one kind, so that they always fit together. For
// vrDiscreteAndRangeValue, discreteValues is false and the other two are true.
void setKind(ParameterSettings& settings, VRDiscreteOrRangeKind kind) {
  settings.discreteValues = kind == vrDiscreteValue;
  settings.rangeValues = kind != vrDiscreteValue;
  settings.discreteAndRangeValues = kind == vrDiscreteAndRangeValue;
}

// A whole number from 0 to 255. Zero is written as one digit.
std::optional<uint16_t> groupNumberFrom(std::string text) {
  QMString::Trim(text);
  if (!IsValidParameterValueText(FieldType::Number, text)) return {};
  // The stored value is scaled, so it is divided by kNumberScale to get the number as typed. Then
  // "12" gives 12, while "12.5" fails the comparison with trunc and "256" the range. "00" passes
  // both but is refused below, because a zero must be exactly "0".
  const double number = valueAs<double>(FLValue::FromText(FieldType::Number, text).data()) / kNumberScale;
  const bool isGroupNumber = number >= 0 && number <= 255 && number == std::trunc(number);
  if (!isGroupNumber || (number == 0 && text != "0")) return {};
  return uint16_t(number);
}

class CreateParameterDialog : public QMDialog {
 public:
  // oldName_ is a copy taken before the dialog runs, since the exchange overwrites the name in
  // parameter_.
  CreateParameterDialog(CWnd* parent, RDReportDefinition& report, ParameterDialogMode mode,
                        ParameterDescription& parameter)
      : QMDialog(kTemplate, parent),
        report_(report),
        mode_(mode),
        oldName_(parameter.name),
        parameter_(parameter) {}

 private:
  using enum parameterDialog::Id;
  static constexpr ChoiceOf<VRDiscreteOrRangeKind> kKinds[] = {
      {kDiscrete, vrDiscreteValue}, {kRange, vrRangeValue}, {kDiscreteAndRange, vrDiscreteAndRangeValue}};
  static constexpr int kMostLength = 255;

  bool OnInitDialog() override {
    const bool moveFocus = QMDialog::OnInitDialog();
    SetWindowText(resourceText(kParameterTitles[size_t(mode_)]));
    return moveFocus;
  }

  // The order matters when saving: exchangeGroupNumber looks at the type and at placeInGroup, so
  // both are exchanged before it, and dropWhatTheTypeLacks comes last to clear what the controls
  // have just brought in.
  void DoDataExchange(CDataExchange& x) override {
    ParameterSettings& settings = parameter_.settings;
    exchangeName(x);
    DDX_Text(x, kPrompt, settings.prompt, kMostLength);
    DDX_Choice(x, kType, parameter_.type, kParameterTypes);
    if (x.save && selectedRow(kType) < 0) x.Fail(resourceText(textId::fieldTypeMissing));

    DDX_Check(x, kMultiple, settings.multipleValues);
    // Three radio buttons stand for three flags, so they pass through a single kind on the way in
    // and out.
    VRDiscreteOrRangeKind kind = kindOf(settings);
    DDX_Radio(x, kind, kKinds);
    setKind(settings, kind);
    // The box says the opposite of the setting, hence the two negations.
    bool mayEdit = !settings.disallowEditing;
    DDX_Check(x, kMayEdit, mayEdit);
    settings.disallowEditing = !mayEdit;

    DDX_Check(x, kPlaceInGroup, settings.placeInGroup);
    DDX_Check(x, kExclusive, settings.exclusiveGroup);
    exchangeGroupNumber(x);
    if (x.save) dropWhatTheTypeLacks();
  }

  void exchangeName(CDataExchange& x) {
    // In this mode the name is shown but cannot be changed, so it is not read back.
    if (x.save && mode_ == ParameterDialogMode::Edit) return;
    DDX_Text(x, kName, parameter_.name, kLongestFieldName);
    if (!x.save) return;
    QMString::Trim(parameter_.name);
    // An unchanged name is not checked, or renaming a parameter to its own name would find that
    // parameter and report the name as used.
    if (parameter_.name == oldName_) return;
    if (!canStandInBraces(parameter_.name)) x.Fail(resourceText(error::invalidName.value));
    if (report_.GetFieldManager().FindFieldByNameAndKind(parameter_.name, FieldKind::Parameter))
      x.Fail(QMFormatMessage(textId::parameterNameUsed, parameter_.name).value_or(""));
  }

  void exchangeGroupNumber(CDataExchange& x) {
    std::string number = std::to_string(parameter_.settings.groupNumber);
    DDX_Text(x, kGroupNumber, number);
    // The number counts only for a Boolean that is placed in a group. In other cases the typed
    // text is ignored, even if it is no number, and the old number stays.
    if (!x.save || parameter_.type != FieldType::Boolean || !parameter_.settings.placeInGroup) return;
    const auto typed = groupNumberFrom(number);
    // The next line relies on Fail not returning, because typed is empty here.
    if (!typed) x.Fail(resourceText(textId::groupNumberOutOfRange));
    parameter_.settings.groupNumber = *typed;
  }

  // The controls for the other kind of type are hidden but may still hold something. A Boolean is
  // left with one discrete value, and the other types get fixed values for the group settings.
  void dropWhatTheTypeLacks() {
    ParameterSettings& settings = parameter_.settings;
    if (parameter_.type == FieldType::Boolean) {
      settings.multipleValues = false;
      setKind(settings, vrDiscreteValue);
    } else {
      settings.placeInGroup = false;
      settings.groupNumber = 0;
      settings.exclusiveGroup = true;
    }
  }

  void UpdateControls() override {
    std::string name = text(kName);
    // A name of nothing but spaces counts as empty and keeps OK disabled.
    QMString::TrimRightSpaces(name);
    enable(IDOK, !name.empty());
    enable(kName, mode_ != ParameterDialogMode::Edit);
    // The type can be changed only for a parameter that belongs to the report itself.
    enable(kType, parameter_.settings.parameterType == vrReportParameter);

    const bool isBoolean = parameter_.type == FieldType::Boolean;
    show({kPlaceInGroup, kGroupLabel, kGroupNumber, kExclusive}, isBoolean);
    show({kMultiple, kDiscrete, kRange, kDiscreteAndRange}, !isBoolean);
    enable({kGroupLabel, kGroupNumber, kExclusive}, isChecked(kPlaceInGroup));

    // No procedure runs with several values or a range.
    const bool takesOneValue = isPasswordMask(parameter_.settings.editMask) ||
                               parameter_.settings.parameterType == vrStoreProcedureParameter;
    // Unticked before isMultiple is read, so that the lines below already see the new state.
    if (takesOneValue) setChecked(kMultiple, false);
    const bool isMultiple = isChecked(kMultiple);
    // The combined kind needs several values. Without them, or when only one value is possible,
    // the choice falls back to discrete.
    if (takesOneValue || (!isMultiple && isChecked(kDiscreteAndRange)))
      for (const uint16_t kind : {kDiscrete, kRange, kDiscreteAndRange}) setChecked(kind, kind == kDiscrete);
    enable({kMultiple, kRange}, !takesOneValue);
    enable(kDiscreteAndRange, isMultiple);

    // Without several values to choose from, the user must be able to type one.
    const bool offersSeveral = parameter_.settings.defaults.size() > 1;
    if (!offersSeveral) setChecked(kMayEdit, true);
    enable({kMayEdit, kMayEditMore}, offersSeveral);
  }

  intptr_t OnMessage(const Msg& m) override {
    switch (m.key()) {
      case command(kName, EN_CHANGE): refuseReservedName(); return 0;
      case command(kType, CBN_SELCHANGE): changeType(); return 0;
      case command(kSetDefaults): setDefaultValues(); return 0;
    }
    return QMDialog::OnMessage(m);
  }

  void refuseReservedName() {
    const std::string name = text(kName);
    if (!name.starts_with('&')) return;
    QMMessageBox(this, resourceText(textId::parameterNameReserved), GetWindowText(), MB_OK);
    // Removes all ampersands at the start: "&&Name" becomes "Name". If there is nothing else,
    // find_first_not_of gives npos, which min turns into the length, so the field becomes empty.
    // The new text sends EN_CHANGE again, but then the function returns at its first check.
    setText(kName, name.substr(std::min(name.find_first_not_of('&'), name.size())));
  }

  // Default values, limits and masks belong to a type.
  void changeType() {
    const auto type = chosen(kType, kParameterTypes);
    // Choosing the same type again must not throw the default values away.
    if (!type || *type == parameter_.type) return;
    // Stored at once rather than on OK, because UpdateControls and the dialog for default values
    // read it from here.
    parameter_.type = *type;
    ParameterSettings& settings = parameter_.settings;
    const ParameterSettings fresh;
    settings.defaults = fresh.defaults;
    settings.showDescriptionOnly = fresh.showDescriptionOnly;
    settings.sortMethod = fresh.sortMethod;
    settings.sortOnDescription = fresh.sortOnDescription;
    settings.limits = fresh.limits;
    settings.editMask = fresh.editMask;
  }

  void setDefaultValues() {
    // Replaces the whole description. What has been typed in this dialog but not yet saved is
    // still in its controls and is read from them on OK.
    if (auto changed = askForDefaultValues(this, report_, parameter_)) parameter_ = std::move(*changed);
  }

  RDReportDefinition& report_;
  const ParameterDialogMode mode_;
  const std::string oldName_;
  ParameterDescription& parameter_;
};

}  // namespace

std::optional<ParameterDescription> askForParameter(CWnd* parent, RDReportDefinition& report,
                                                    ParameterDialogMode mode,
                                                    ParameterDescription parameter) {
  if (CreateParameterDialog(parent, report, mode, parameter).DoModal() != IDOK) return {};
  return parameter;
}

// ---- The commands that it makes (report/commands/fields/parameter_commands.h). Null after Cancel.

ErrorCode RunNewParameterField(CWnd* parent, RDReportDocument& report, std::string& name,
                               std::unique_ptr<QMCommand>& command) {
  // Cleared first, so that the caller finds no old command after Cancel.
  command.reset();
  return guarded([&] {
    auto made = askForParameter(parent, *report.GetReportDefinition(), ParameterDialogMode::Create);
    if (!made) return;
    name = made->name;
    command = std::make_unique<NewParameterCommand>(report, name, made->type, std::move(made->settings));
  });
}

ErrorCode RunEditParameterField(CWnd* parent, RDReportDocument& report,
                                const RDPromptingVarFieldDefinition& parameter,
                                std::unique_ptr<QMCommand>& command) {
  command.reset();
  return guarded([&] {
    const std::string name = parameter.GetName();  // The parameter may be gone when the dialog closes.
    if (name.starts_with('&')) {
      applicationMessageBox(resourceText(textId::parameterNameReserved), MB_OK, parent);
      return;
    }
    // The dialog does not need the sequence number, which is 0 here.
    const ParameterDescription before{name, 0, parameter.GetValueType(), parameter.settings()};
    auto edited = askForParameter(parent, *report.GetReportDefinition(), ParameterDialogMode::Edit, before);
    // askForParameter works on its own copy, so before still has the old state to compare with. An
    // unchanged type and settings make no command.
    if (!edited || (edited->type == before.type && edited->settings == before.settings)) return;
    command = std::make_unique<EditParameterCommand>(report, name, edited->type, std::move(edited->settings));
  });
}

}  // namespace vr
