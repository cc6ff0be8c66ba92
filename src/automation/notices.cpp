// Which notice a host gets with which code.
#include "automation/notice.h"
#include "automation/served/object_array.h"
#include "model/IArea.h"
#include "model/IAreaChangeNotice.h"
#include "model/IFieldDefinition.h"
#include "model/IFieldDefinitionNotice.h"
#include "model/IFieldDefinitionNotice2.h"
#include "model/IFieldObject.h"
#include "model/IFieldObjectNotice.h"
#include "model/IFindResultNotice.h"
#include "model/IFormulaFieldDefinition.h"
#include "model/IFormulaFieldNotice.h"
#include "model/IFormulaTextNotice.h"
#include "model/IGroupRemovalNotice.h"
#include "model/IObjectChangeEvent.h"
#include "model/IObjectFormatNotice.h"
#include "model/IObjectRectNotice.h"
#include "model/IObjectSectionNotice.h"
#include "model/IParameterFieldDefinition.h"
#include "model/IParameterFieldNotice.h"
#include "model/IParameterFieldNotice2.h"
#include "model/IRenameNotice.h"
#include "model/IReport.h"
#include "model/IReportNotice.h"
#include "model/IReportObject.h"
#include "model/IReportObjectNotice.h"
#include "model/IReportObjectNotice2.h"
#include "model/IRunningTotalFieldDefinition.h"
#include "model/IRunningTotalFieldNotice.h"
#include "model/ISQLExpressionFieldDefinition.h"
#include "model/ISQLExpressionFieldNotice.h"
#include "model/ISQLExpressionFieldNotice2.h"
#include "model/ISavedDataDiscardedNotice.h"
#include "model/ISection.h"
#include "model/ISectionChangeNotice.h"
#include "model/ISectionIndexNotice.h"
#include "model/ITextObject.h"
#include "model/ITextObjectNotice.h"
#include "model/ITextObjectNotice2.h"
#include "report/bands/areas.h"
#include "report/definition/change.h"
#include "report/document/report_document.h"
#include "report/fields/formula_field.h"
#include "report/needs/automation.h"
#include "report/objects/report_object.h"

namespace vr {
namespace {

// A pointer to member cannot name a reference member, so these three take the address in a
// function that give() invokes. They are generic because the kinds of data are types of their own.
// Where the data hold a pointer, as ObjectMove's do for the section, &Carried::section is enough.
constexpr auto theSection = [](auto& data) {
  return &data.section;
};
constexpr auto theObject = [](auto& data) {
  return &data.object;
};
constexpr auto theField = [](auto& data) {
  return &data.field;
};

// ---- Sections, areas and groups

struct SectionHeight : Notice<SectionChangeNotice, ISectionChangeNotice> {
  using Notice::Notice;
  // hand() takes the interface's id from the type of `out` and asks the section by QueryInterface,
  // so the host must release what it gets.
  HRESULT GetSection(ISection** out) override { return give(out, theSection); }
  HRESULT GetPreviousHeight(int32_t* out) override { return give(out, &Carried::previousHeight); }
  HRESULT GetFlag(int16_t* out) override { return give(out, &Carried::value); }
};

struct SectionIndex : Notice<SectionIndexNotice, ISectionIndexNotice> {
  using Notice::Notice;
  HRESULT GetSection(ISection** out) override { return give(out, theSection); }
  HRESULT GetValue(int16_t* out) override { return give(out, &Carried::value); }
};

struct AreaChange : Notice<AreaChangeNotice, IAreaChangeNotice> {
  using Notice::Notice;
  HRESULT GetArea(IArea** out) override {
    return give(out, [](Carried& data) { return &data.area; });
  }
};

// Only the header area's proxy is held, and it stands for the whole pair: once it is gone, the
// footer area and the group number answer E_UNEXPECTED too.
struct GroupRemoval : Notice<GroupRemovalNotice, IGroupRemovalNotice> {
  using Notice::Notice;
  HRESULT GetHeaderArea(IArea** out) override {
    return give(out, [](Carried& data) { return &data.pair.GetHeaderArea(); });
  }
  HRESULT GetFooterArea(IArea** out) override {
    return give(out, [](Carried& data) { return &data.pair.GetFooterArea(); });
  }
  HRESULT GetGroupNumber(int16_t* out) override { return give(out, &Carried::groupNumber); }
};

struct Rename : Notice<RenameNotice, IRenameNotice> {
  using Notice::Notice;
  HRESULT GetChangedObject(IUnknown** out) override { return give(out, theObject); }
  // Each successful call allocates a new BSTR, which the host must free. If that fails, the answer
  // is E_OUTOFMEMORY with a null string.
  HRESULT GetOldName(BSTR* out) override { return give(out, &Carried::name); }
};

// ---- Report objects

struct ObjectMove : Notice<ObjectSectionNotice, IObjectSectionNotice> {
  using Notice::Notice;
  HRESULT GetReportObject(IReportObject** out) override { return give(out, theObject); }
  // The data hold this section as a pointer. If it is null, no proxy is held for it and the answer
  // is S_OK with a null interface, so a host must test the pointer as well as the result.
  HRESULT GetSection(ISection** out) override { return give(out, &Carried::section); }
  // This overload of give() writes all four numbers or none: one null pointer is enough for
  // E_POINTER. The getters with a single `out` clear it before they look at the data.
  HRESULT GetPreviousRectangle(int32_t* left, int32_t* top, int32_t* right, int32_t* bottom) override {
    return give(&Carried::rect, left, top, right, bottom);
  }
  HRESULT GetFlag(int16_t* out) override { return give(out, &Carried::value); }
  // hand() casts to int16_t, so a bool that is true goes out as 1, not as the -1 of VARIANT_TRUE.
  HRESULT GetVariableLook(int16_t* out) override { return give(out, &Carried::hadConditionalFormulas); }
  HRESULT GetTag(int16_t* out) override { return give(out, &Carried::tag); }
};

struct ObjectPlace : Notice<ObjectRectNotice, IObjectRectNotice> {
  using Notice::Notice;
  HRESULT GetSection(ISection** out) override { return give(out, &Carried::section); }
  HRESULT GetReportObject(IReportObject** out) override { return give(out, theObject); }
  HRESULT GetRectangle(int32_t* left, int32_t* top, int32_t* right, int32_t* bottom) override {
    return give(&Carried::rect, left, top, right, bottom);
  }
  HRESULT GetValue(int16_t* out) override { return give(out, &Carried::value); }
};

// With several interfaces the one GetReportObject() overrides the method in each that declares it,
// so a host gets the same answer by either.
template <class... I>
struct OfObject : Notice<ReportObjectNotice, I...> {
  using OfObject::Notice::Notice;
  // The base depends on template arguments, so give() is found only through this->. For the same
  // reason the templates name their data type where other notices write Carried.
  HRESULT GetReportObject(IReportObject** out) override { return this->give(out, theObject); }
};

struct ObjectFormat : Notice<ObjectFormatNotice, IObjectFormatNotice> {
  using Notice::Notice;
  HRESULT GetReportObject(IReportObject** out) override { return give(out, theObject); }
  HRESULT GetVariableLook(int16_t* out) override { return give(out, &Carried::hadConditionalFormulas); }
};

struct OfText : Notice<ReportObjectNotice, ITextObjectNotice, ITextObjectNotice2> {
  using Notice::Notice;
  HRESULT GetTextObject(ITextObject** out) override { return give(out, theObject); }
};

struct OfFieldObject : Notice<ReportObjectNotice, IFieldObjectNotice> {
  using Notice::Notice;
  HRESULT GetFieldObject(IFieldObject** out) override { return give(out, theObject); }
};

struct FindResult : Notice<FindResultNotice, IFindResultNotice> {
  using Notice::Notice;
  HRESULT GetFoundObjects(VARIANT* out) override {
    if (!out) return E_POINTER;
    // Comes before the test of the data, so that a host gets an empty VARIANT, which it may clear,
    // even with E_UNEXPECTED.
    VariantInit(out);
    // The proxies of all found objects are held, so one deletion ends the whole result: if one of
    // five is gone, the host gets no array, not one of four.
    if (!data()) return E_UNEXPECTED;
    return makeObjectArray(data()->found, out);
  }
};

// ---- Fields

template <class I, class Field>
struct FieldName : Notice<FieldTextNotice, I> {
  using FieldName::Notice::Notice;
  HRESULT GetField(Field** out) override { return this->give(out, theField); }
  HRESULT GetOldName(BSTR* out) override { return this->give(out, &FieldTextNotice::before); }
};

// Shows the same data as FieldName, where `before` goes out as the old name. It needs its own
// template because an override must bear the name of the interface's method.
template <class I, class Field>
struct FieldText : Notice<FieldTextNotice, I> {
  using FieldText::Notice::Notice;
  HRESULT GetField(Field** out) override { return this->give(out, theField); }
  HRESULT GetOldText(BSTR* out) override { return this->give(out, &FieldTextNotice::before); }
};

// As with every formula text that a client gets, the report can then be asked for its syntax.
struct FormulaText : FieldText<IFormulaTextNotice, IFormulaFieldDefinition> {
  using FieldText::FieldText;
  HRESULT GetOldText(BSTR* out) override {
    // Without data, or with a field that is no formula, the document keeps the syntax it had. The
    // cast to RDReportDocument relies on show(), which makes notices only with such a document.
    if (auto* formula = data() ? dynamic_cast<RDFormulaFieldDefinition*>(&data()->field) : nullptr)
      static_cast<RDReportDocument*>(GetParent())->lastFormulaSyntax = formula->GetSyntax();
    return FieldText::GetOldText(out);
  }
};

struct ParameterChange : Notice<ParameterFieldNotice, IParameterFieldNotice2> {
  using Notice::Notice;
  HRESULT GetField(IParameterFieldDefinition** out) override { return give(out, theField); }
  HRESULT GetText(BSTR* out) override { return give(out, &Carried::before); }
  HRESULT GetSecondText(BSTR* out) override { return give(out, &Carried::secondText); }
};

// Stands in kNotices for a field's first use and for its last. The getter is the same, so only the
// interface shows a host which of them it was.
template <class I>
struct OfField : Notice<FieldDefinitionNotice, I> {
  using OfField::Notice::Notice;
  HRESULT GetField(IFieldDefinition** out) override { return this->give(out, theField); }
};

template <class I>
struct OfReport : Notice<ReportNotice, I> {
  using OfReport::Notice::Notice;
  HRESULT GetReport(IReport** out) override {
    return this->give(out, [](ReportNotice& data) { return &data.report; });
  }
};

using Tell = std::function<void(IUnknown*)>;

// Tells the host with a notice of class N, which is emptied afterwards, as the data end with the call. A code
// may also be sent with other data than the notice shows: then the host gets no notice with it.
template <class N>
void show(RDReportDocument& document, QMChangeData& sent, const Tell& tell) {
  // The type of the data, not the code, decides whether N can show them. If it does not fit, tell
  // is still called, so the host hears of the change.
  auto* data = dynamic_cast<typename N::Carried*>(&sent);
  if (!data) return tell(nullptr);
  struct Emptying {
    Kept<N> notice;
    ~Emptying() { notice->Empty(); }
  } shown{makeKept<N>(document, *data)};
  // `shown` keeps the notice alive during the call. Afterwards, even if tell throws, its
  // destructor empties the notice before giving up the reference, so a host that holds another one
  // cannot reach `sent` through it.
  tell(static_cast<IUnknown*>(shown.notice->GetInterface(IUnknown::iid, false)));
}

// A code may have only one row, as the search stops at the first match. The class in the row
// settles both which interfaces the host gets and which data must come with the code.
constexpr struct {
  ChangeCode code;
  void (*show)(RDReportDocument&, QMChangeData&, const Tell&);
} kNotices[] = {
    {ChangeSectionHeight, show<SectionHeight>},
    {ChangeObjectInserted, show<ObjectPlace>},
    {ChangeObjectRemoved, show<OfObject<IObjectChangeEvent>>},
    {ChangeObjectMoved, show<ObjectMove>},
    {ChangeObjectContent, show<OfObject<IReportObjectNotice, IReportObjectNotice2>>},
    {ChangeFormulaText, show<FormulaText>},
    {ChangeFormulaName, show<FieldName<IFormulaFieldNotice, IFormulaFieldDefinition>>},
    {ChangeParameterEdited, show<ParameterChange>},
    {ChangeParameterName, show<FieldName<IParameterFieldNotice, IParameterFieldDefinition>>},
    {ChangeFieldFormat, show<OfFieldObject>},
    {ChangeObjectFont, show<OfObject<IReportObjectNotice>>},
    {ChangeObjectFormat, show<ObjectFormat>},
    {ChangeTextEdited, show<OfText>},
    {ChangeTextSelection, show<OfText>},
    {ChangeTextFormat, show<OfText>},
    {ChangeTextAlignment, show<OfText>},
    {ChangeGroups, show<GroupRemoval>},
    {ChangeSections, show<SectionIndex>},
    {ChangeSectionRemoved, show<SectionIndex>},
    {ChangeGroupRemoved, show<GroupRemoval>},
    {ChangeAreaOptions, show<AreaChange>},
    {ChangeSavedDataDiscarded, show<OfReport<ISavedDataDiscardedNotice>>},
    {ChangeReport, show<OfReport<IReportNotice>>},
    {ChangeSectionVisibility, show<SectionIndex>},
    {ChangeRunningTotalName, show<FieldName<IRunningTotalFieldNotice, IRunningTotalFieldDefinition>>},
    {ChangeSQLExpressionText, show<FieldText<ISQLExpressionFieldNotice, ISQLExpressionFieldDefinition>>},
    {ChangeSQLExpressionName, show<FieldName<ISQLExpressionFieldNotice2, ISQLExpressionFieldDefinition>>},
    {ChangeParameterOptions, show<ParameterChange>},
    {ChangeFieldUsed, show<OfField<IFieldDefinitionNotice>>},
    {ChangeFieldUnused, show<OfField<IFieldDefinitionNotice2>>},
    {ChangeObjectName, show<Rename>},
    {ChangeObjectProperties, show<OfObject<IReportObjectNotice>>},
    {ChangeSubreportName, show<Rename>},
    {ChangeFindResult, show<FindResult>},
};

}  // namespace

// Whichever way it takes, tell is called once and before the return, so `data` may lie on the
// caller's stack.
void withClientNotice(RDReportDocument& document, int32_t code, QMChangeData& data, const Tell& tell) {
  for (auto& row : kNotices)
    if (row.code == code) return row.show(document, data, tell);
  // A code without a row, such as ChangePageMargins, is passed on without a notice.
  tell(nullptr);
}

}  // namespace vr
