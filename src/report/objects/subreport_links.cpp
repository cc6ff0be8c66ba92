/*
 * Ties fields of a main report to the parameters of its subreports, so that the parameters take
 * their values from there. Reading a link yields only the main field and numbers for the rest;
 * resolving it against the subreport's document turns these into fields. Links listen to their
 * fields: they adapt the parameter when the main field changes, and empty themselves when one of
 * the fields is deleted. Emptied links stay in their list until it is pruned, and only a pruned
 * list counts as valid. Edits describe the links before and after, so that the subreport's data
 * sources can compare.
 */
#include "report/objects/subreport_links.h"

#include <algorithm>
#include <array>

#include "framework/base/text.h"
#include "report/bands/placed_objects.h"
#include "report/definition/change.h"
#include "report/definition/link_condition.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/database_field.h"
#include "report/fields/field_manager.h"
#include "report/fields/formula_field.h"
#include "report/fields/parameter_field.h"
#include "report/objects/object_records.h"
#include "report/objects/subreport_object.h"
#include "report/sources/data_source_manager.h"

namespace vr {
namespace {

// Layout: 260 { 259 { count } }, then a 262 for each stored link, then the end mark 261.
constexpr uint16_t kCountTag = 259, kListTag = 260, kListEndTag = 261, kLinkTag = 262;

// A name with a dot is tried as a column first, split at its first dot: "Orders.Id" is field "Id"
// of table "Orders". If there is no such column, the whole name is compared with summaries, then
// formulas, then group names, and the first match wins.
RDFieldDefinition* findFieldByName(RDFieldManager& fields, std::string_view name) {
  if (const size_t dot = name.find('.'); dot != name.npos) {
    RDDatabaseFieldDefinition* column = nullptr;
    if (!fields.GetDatabaseField(name.substr(dot + 1), name.substr(0, dot), column) && column) return column;
  }
  for (FieldKind kind : {FieldKind::Summary, FieldKind::Formula, FieldKind::GroupName})
    for (RDFieldDefinition* field : fields.GetFields(kind)) {
      // Formulas of other kinds are passed over even if their name matches. Where AsFormula gives
      // null, only the name decides.
      auto* formula = field->AsFormula();
      if (formula && formula->GetFormulaKind() != FLFormulaKind::Named) continue;
      if (field->GetFormulaName() == name) return field;
    }
  return nullptr;
}

bool isSelectedBy(const RDReportDefinition& report, const RDFieldDefinition& field,
                  const RDFieldDefinition& parameter) {
  return std::ranges::any_of(
      std::array{report.GetRecordSelectionFormula(), report.GetGroupSelectionFormula()},
      [&](RDFormulaFieldDefinition* selection) {
        // Only whether a text comes back matters here; the text itself is dropped. One of the two
        // formulas is enough, and a missing or empty one never counts.
        return selection && selection->HasText() && TextWithoutLinkCondition(*selection, field, parameter);
      });
}

// A column gets another type by a verification, or by the report's options. The parameter that a link has
// made for its values goes along.
void followColumn(RDPromptingVarFieldDefinition& parameter, const RDFieldDefinition& column) {
  const FieldType type = column.GetValueType();
  // A user's own parameter is left alone, and so is one that can still take the column's values: a
  // Number parameter stays when its column becomes Currency, but turns into String when the column
  // does. For a type that none of the branches below names, the parameter keeps its type.
  if (!IsMadeForLink(parameter) || CanFeedParameter(type, parameter.GetValueType())) return;
  if (IsNumericType(type))
    parameter.SetValueType(FieldType::Number);
  else if (IsStringOrMemoType(type))
    parameter.SetValueType(FieldType::String);
  else if (IsMomentType(type) || type == FieldType::Boolean)
    parameter.SetValueType(type);
}

}  // namespace

bool IsMadeForLink(const RDPromptingVarFieldDefinition& parameter) {
  return parameter.settings().optionFlag;
}

// Relies on the order of FieldType: everything up to Currency is treated as a number and may feed
// Number or Currency, whichever it is itself. Memos feed String parameters, but not the other way
// round. All other types must match exactly.
bool CanFeedParameter(FieldType field, FieldType parameter) {
  if (field <= FieldType::Currency)
    return field == parameter || parameter == FieldType::Number || parameter == FieldType::Currency;
  return field == parameter || (IsStringOrMemoType(field) && parameter == FieldType::String);
}

// ---- One link

RDPromptingVarLinkItem::RDPromptingVarLinkItem() = default;
RDPromptingVarLinkItem::~RDPromptingVarLinkItem() = default;

RDPromptingVarLinkItem::RDPromptingVarLinkItem(RDPromptingVarFieldDefinition* parameter,
                                               RDFieldDefinition* mainReportField,
                                               RDFieldDefinition* subreportField) {
  SetParameterField(parameter);
  SetMainReportField(mainReportField);
  SetSubreportField(subreportField);
}

RDPromptingVarFieldDefinition* RDPromptingVarLinkItem::GetParameterField() const {
  return parameter_.get();
}
RDFieldDefinition* RDPromptingVarLinkItem::GetMainReportField() const {
  return mainField_.get();
}
RDFieldDefinition* RDPromptingVarLinkItem::GetSubreportField() const {
  return subreportField_.get();
}
// A resolved link answers with the parameter's present number; the number that was read serves
// only until then. Saving and resolving both go through here, so a renumbered parameter is still
// found.
uint16_t RDPromptingVarLinkItem::GetParameterNumber() const {
  return parameter_ ? parameter_->GetSequenceNumber() : parameterNumber_;
}

void RDPromptingVarLinkItem::SetParameterField(RDPromptingVarFieldDefinition* parameter) {
  parameter_.Set(parameter);
}
void RDPromptingVarLinkItem::SetMainReportField(RDFieldDefinition* field) {
  mainField_.Set(field);
}
// The kind is noted beside the field because the record stores kind and index. The index is not
// noted, since it can shift; SaveTSLV asks the field manager for it.
void RDPromptingVarLinkItem::SetSubreportField(RDFieldDefinition* field) {
  subreportField_.Set(field);
  subreportFieldKind_ = int16_t(field ? field->GetStorageKind() : FieldKind::None);
}

// The subreport's field may be missing: a link without one still feeds its parameter.
bool RDPromptingVarLinkItem::IsComplete() const {
  return mainField_ && parameter_;
}

// The pointer must lead to a uint16_t. An unresolved link never matches, even if the number it has
// read is the same, so FindLink does not find it.
bool RDPromptingVarLinkItem::RefersTo(const void* parameterNumber) const {
  return parameter_ && GetParameterNumber() == *static_cast<const uint16_t*>(parameterNumber);
}

// A parameter made for the link takes what the main report's takes. A user's own one may take more, and the
// formulas of the subreport count on that: in a single text, "in {?P}" would look for parts of it.
void RDPromptingVarLinkItem::FitParameter() {
  // There is something to fit only if the main field is itself a parameter; other fields leave the
  // capacity as it is.
  if (!parameter_ || !mainField_ || !mainField_->IsPromptingVarField()) return;
  const Capacity present = capacityOf(*parameter_);
  // If the parameter no longer has what the last fitting gave it, or was never fitted, its present
  // capacity is its own and is remembered. Without this test a second fitting would take the
  // fitted capacity for the parameter's own.
  if (present != fittedCapacity_) ownCapacity_ = present;
  Capacity fitted = capacityOf(static_cast<const RDPromptingVarFieldDefinition&>(*mainField_));
  if (!IsMadeForLink(*parameter_)) {
    // Widens, never narrows: if the main parameter takes one discrete value and the user's takes
    // several ranges, the result is several ranges. If the main one takes ranges, its kind stands.
    fitted.severalValues |= ownCapacity_.severalValues;
    if (fitted.kind == vrDiscreteValue) fitted.kind = ownCapacity_.kind;
  }
  fittedCapacity_ = fitted;
  setCapacity(fitted);
}

// Restores a user's parameter only while it still has the fitted capacity; a change made since
// then is kept. If it was never fitted, the comparison fails and nothing is set.
void RDPromptingVarLinkItem::GiveParameterBack() {
  if (parameter_ && !IsMadeForLink(*parameter_) && capacityOf(*parameter_) == fittedCapacity_)
    setCapacity(ownCapacity_);
  fittedCapacity_.reset();
}

RDPromptingVarLinkItem::Capacity RDPromptingVarLinkItem::capacityOf(
    const RDPromptingVarFieldDefinition& parameter) {
  return {parameter.AllowsMultipleValues(), parameter.GetDiscreteOrRangeKind()};
}

void RDPromptingVarLinkItem::setCapacity(const Capacity& capacity) {
  parameter_->SetEnableMultipleValues(capacity.severalValues);
  parameter_->SetDiscreteOrRangeKind(capacity.kind);
}

void RDPromptingVarLinkItem::OnDependencyChanged(QMObject* source, int32_t hint, intptr_t) {
  // At once: a run checks the subreport's formulas before it comes to the links.
  if (hint == HintParameterOptionsChanged && mainField_.Is(source)) return FitParameter();
  // Only database columns are followed; a formula whose type changes leaves the parameter as it
  // is.
  if (hint == HintValueTypeChanged && parameter_ && mainField_.Is(source) &&
      mainField_->GetStorageKind() == FieldKind::Database)
    return followColumn(*parameter_, *mainField_);
  if (hint != HintDeleted || !(mainField_.Is(source) || parameter_.Is(source) || subreportField_.Is(source)))
    return;
  // The loss of any one of the three empties the whole link. It stays in the list, incomplete, so
  // IsValid answers false until the list is pruned.
  SetMainReportField(nullptr);
  SetParameterField(nullptr);
  SetSubreportField(nullptr);
}

void RDPromptingVarLinkItem::Resolve(RDReportDocument& subreport) {
  if (!subreport.GetReportDefinition()) return;
  RDFieldManager& fields = subreport.GetReportDefinition()->GetFieldManager();
  SetParameterField(fields.FindParameterFieldById(GetParameterNumber()));
  if (subreportField_ && subreportField_->GetFieldManager() == &fields)
    return;  // its index may have changed since
  // With a known kind, the index that was read finds the field. Otherwise the name is only a
  // guess, accepted if a selection formula really compares that field with the parameter. The
  // parameter is not null there, because the search by name answers null for an incomplete link.
  if (subreportFieldKind_ >= 0)
    SetSubreportField(fields.GetFieldByKindAndIndex(FieldKind(subreportFieldKind_), subreportFieldIndex_));
  else if (RDFieldDefinition* named = findSubreportFieldByName(fields);
           named && isSelectedBy(*subreport.GetReportDefinition(), *named, *parameter_))
    SetSubreportField(named);
}

// Links of the oldest reports name the subreport's field only in their parameter: "?Pm-Orders.Id??01". So may
// one that selects no more.
RDFieldDefinition* RDPromptingVarLinkItem::findSubreportFieldByName(RDFieldManager& fields) const {
  constexpr int32_t kPrefixLength = 4;
  if (!IsComplete()) return nullptr;
  const std::string parameter = parameter_->GetFormulaName();
  if (parameter.find(mainField_->GetFormulaName()) != parameter.npos) return nullptr;
  std::string name = QMString::MidToEnd(parameter, kPrefixLength);
  name = name.substr(0, name.find("??"));
  return name.empty() ? nullptr : findFieldByName(fields, name);
}

ErrorCode RDPromptingVarLinkItem::SaveTSLV(QMTSLVStream& stream) {
  // A link that is not resolved yet writes what it has read.
  uint16_t index = subreportFieldKind_ >= 0 ? subreportFieldIndex_ : kNoIndex;
  if (subreportField_) index = subreportField_->GetFieldManager()->GetFieldIndex(subreportField_.get());
  if (auto e = stream.BeginRecord(kLinkTag, kRecordVersion, 1)) return e;
  if (auto e = stream.WriteWord(GetParameterNumber())) return e;
  if (auto e = mainField_.Save(stream)) return e;
  // The flag comes first: 1 ends the link here, 0 announces kind and index.
  // readSubreportFieldPlace counts on this order.
  if (auto e = stream.WriteShort(index == kNoIndex)) return e;
  if (index != kNoIndex) {
    if (auto e = stream.WriteBool(subreportFieldKind_)) return e;  // It serves enumerations too.
    if (auto e = stream.WriteWord(index)) return e;
  }
  return stream.EndRecord();
}

ErrorCode RDPromptingVarLinkItem::readSubreportFieldPlace(FieldSink& sink) {
  bool none = true;
  if (auto e = TransferValue(sink, none, As::Short); e || none) return e;
  if (auto e = TransferValue(sink, subreportFieldKind_, As::Compact)) return e;
  // The cast makes a negative kind a huge one, so it is refused too. The index is read all the
  // same, to keep the stream in step.
  if (size_t(subreportFieldKind_) >= kFieldKindCount) subreportFieldKind_ = int16_t(FieldKind::None);
  return TransferValue(sink, subreportFieldIndex_, As::Word);
}

ErrorCode RDPromptingVarLinkItem::Load(QMTSLVStream& stream) {
  FieldSink sink(stream, false);
  if (auto e = enterRecord(stream, kLinkTag)) return e;
  if (auto e = stream.ReadWord(parameterNumber_)) return e;
  if (auto e = mainField_.Load(stream)) return e;
  if (auto e = readSubreportFieldPlace(sink)) return e;
  return stream.EndReadRecord();
}

// Only reads. The earlier of the two versions ends after the main field; the later one adds the
// place of the subreport's field.
ErrorCode RDPromptingVarLinkItem::SerializeEx(QMArchive& archive) {
  if (archive.IsStoring()) return QMSetError(error::notSupported);
  uint16_t version = 0;
  if (auto e = archive.ReadVersion({kArchiveVersion, kArchiveVersion + 1}, &version)) return e;
  if (auto e = archive.ReadWord(parameterNumber_)) return e;
  if (auto e = readArchivedField(archive, mainField_)) return e;
  FieldSink sink(archive);
  return version == kArchiveVersion ? 0 : readSubreportFieldPlace(sink);
}

// ---- The list

void RDPromptingVarLinkObject::AddLink(RDPromptingVarFieldDefinition* parameter,
                                       RDFieldDefinition* mainReportField,
                                       RDFieldDefinition* subreportField) {
  // Every change of the list clears the mark, so that IsValid asks for another pruning.
  pruned_ = false;
  auto link = std::make_unique<RDPromptingVarLinkItem>(parameter, mainReportField, subreportField);
  link->FitParameter();  // Formulas that use it may come before the first run.
  links_.Add(std::move(link));
}

void RDPromptingVarLinkObject::RemoveLinkAt(RDPromptingVarLinkItem* link) {
  pruned_ = false;
  link->GiveParameterBack();
  links_.Delete(link);
}

RDPromptingVarLinkItem* RDPromptingVarLinkObject::FindLink(uint16_t parameterNumber) const {
  for (auto& link : links_)
    if (link->RefersTo(&parameterNumber)) return link.get();
  return nullptr;
}

bool RDPromptingVarLinkObject::IsValid() const {
  return pruned_ && std::ranges::all_of(links_, [](auto& link) { return link->IsComplete(); });
}

void RDPromptingVarLinkObject::PruneIncompleteLinks() {
  // Runs from the end, so that a deletion does not shift links still to be visited.
  for (int32_t i = links_.GetSize(); i--;)
    if (!links_[i]->IsComplete()) links_.DeleteAt(i);
  pruned_ = true;
}

void RDPromptingVarLinkObject::ResolveLinks(RDReportDocument& subreport) {
  for (int32_t i = links_.GetSize(); i--;) links_[i]->Resolve(subreport);
}

ErrorCode RDPromptingVarLinkObject::SerializeEx(QMArchive& archive) {
  if (auto e = beginOlderForm(archive)) return e;
  // A failure is held back until null entries are gone, because the other methods use each link
  // without a check.
  const ErrorCode failure = SerializeObjects(archive, links_);
  while (links_.Find(nullptr) != kNotFound) links_.DeleteAt(links_.Find(nullptr));
  return failure;
}

ErrorCode RDSubreportPromptingVarLinkObject::SerializeEx(QMArchive& archive) {
  if (auto e = RDPromptingVarLinkObject::SerializeEx(archive)) return e;
  return beginOlderForm(archive);
}

ErrorCode RDSubreportPromptingVarLinkObject::SaveTSLV(QMTSLVStream& stream) {
  // Serves both the count and the writing, which must agree: Load reads exactly as many links as
  // the count says. Of three links, one of them emptied by a deletion, the count is 2 and two
  // records follow.
  auto isStored = [](auto& link) {
    return link->GetMainReportField() != nullptr;
  };
  int64_t count = std::ranges::count_if(links_, isStored);
  if (auto e = stream.BeginRecord(kListTag, kRecordVersion, 1)) return e;
  if (auto e = stream.BeginRecord(kCountTag, kRecordVersion, 1)) return e;
  if (auto e = FieldSink(stream, true).Count(As::Word, count)) return e;
  if (auto e = stream.EndRecord()) return e;
  if (auto e = stream.EndRecord()) return e;
  for (auto& link : links_)
    if (isStored(link))
      if (auto e = link->SaveTSLV(stream)) return e;
  return writeEndMark(stream, kListEndTag);
}

ErrorCode RDSubreportPromptingVarLinkObject::Load(
    QMTSLVStream& stream, std::unique_ptr<RDSubreportPromptingVarLinkObject>& result) {
  // Stays null on any failure; a half-read list is never handed out.
  result = nullptr;
  uint16_t count = 0;
  if (auto e = enterRecord(stream, kListTag)) return e;
  if (auto e = enterRecord(stream, kCountTag)) return e;
  if (auto e = stream.ReadWord(count)) return e;
  if (auto e = stream.EndReadRecord()) return e;
  if (auto e = stream.EndReadRecord()) return e;
  auto list = std::make_unique<RDSubreportPromptingVarLinkObject>();
  while (count--)
    if (auto e = list->links_.Add(std::make_unique<RDPromptingVarLinkItem>()).Load(stream)) return e;
  if (auto e = readEndMark(stream, kListEndTag)) return e;
  result = std::move(list);
  return 0;
}

// Parameter 3 fed by Orders.Id, without a field in the subreport, gives "3{Orders.Id}{}".
std::string DescribeSubreportLinks(const RDSubreportObject& object) {
  std::string links;
  if (const RDPromptingVarLinkObject* all = object.GetPromptingVarLinks())
    for (const auto& link : all->GetLinks()) {
      links += std::to_string(link->GetParameterNumber());
      for (const RDFieldDefinition* field : {link->GetMainReportField(), link->GetSubreportField()})
        links += field ? '{' + field->GetFormulaName() + '}' : "{}";
    }
  return links;
}

// The caller must take `before` ahead of its change, since the present state is described here. A
// subreport without a document has no data sources to tell.
void OnSubreportLinksChanged(const RDSubreportObject& object, const std::string& before) {
  object.GetReportDefinition()->Changed(ChangeSubreportLinks);
  if (const RDReportDocument* subreport = object.GetSubreportDocument())
    subreport->GetDataSourceManager()->OnLinksChanged(before, DescribeSubreportLinks(object));
}

// ---- Over a report's subreports

RDSubreportPromptingVarLinkObject* FindSubreportLinks(const RDReportDefinition& report,
                                                      const RDReportDocument& document) {
  const RDSubreportObject* object = FindSubreportObjectForDocument(report, document);
  return object ? object->GetPromptingVarLinks() : nullptr;
}

// The parameter's number decides which link is meant. Adding one that exists replaces only its
// subreport field; to change the main field, remove the link first. Removing one that does not
// exist leaves the links as they are, but the change is still announced.
void SetSubreportLink(RDReportDefinition& report, const RDPromptingVarLinkItem& item, bool add,
                      RDSubreportObject& object) {
  const std::string before = DescribeSubreportLinks(object);
  if (!object.GetPromptingVarLinks())
    object.SetPromptingVarLinks(std::make_unique<RDSubreportPromptingVarLinkObject>());
  RDPromptingVarLinkObject& links = *object.GetPromptingVarLinks();
  RDPromptingVarLinkItem* existing = links.FindLink(item.GetParameterNumber());
  if (add && existing)
    existing->SetSubreportField(item.GetSubreportField());
  else if (add)
    links.AddLink(item.GetParameterField(), item.GetMainReportField(), item.GetSubreportField());
  else if (existing)
    links.RemoveLinkAt(existing);
  OnSubreportLinksChanged(object, before);
}

bool AreSubreportLinksValid(const RDReportDefinition& report) {
  return std::ranges::all_of(report.GetSubreportObjects(), [](const RDSubreportObject* object) {
    return !object->GetPromptingVarLinks() || object->GetPromptingVarLinks()->IsValid();
  });
}

// Afterwards AreSubreportLinksValid answers true, until a list changes or a linked field is
// deleted.
ErrorCode CheckSubreportLinks(RDReportDefinition& report) {
  return guarded([&] {
    for (const RDSubreportObject* object : report.GetSubreportObjects())
      if (RDPromptingVarLinkObject* links = object->GetPromptingVarLinks()) links->PruneIncompleteLinks();
  });
}

// Subreports without a document are passed over, and their links keep the numbers they have read.
void UpdateSubreportLinks(RDReportDefinition& report) {
  for (const RDSubreportObject* object : report.GetSubreportObjects())
    if (RDReportDocument* subreport = object->GetSubreportDocument();
        subreport && object->GetPromptingVarLinks())
      object->GetPromptingVarLinks()->ResolveLinks(*subreport);
}

// Each used parameter counts as 1. With `onlyUnlinked`, one made for a link counts only if it
// comes from the database. The sum is compared with the number of links that the parent holds for
// this report, or with 0 if there is no parent or no list: three used parameters against two links
// differ.
bool ParameterCountDiffers(const RDReportDefinition& report, bool onlyUnlinked) {
  int32_t used = 0;
  for (size_t i = 0; auto* parameter = report.GetFieldManager().GetFieldAt<RDPromptingVarFieldDefinition>(i);
       ++i)
    used +=
        parameter->IsUsed() && !(onlyUnlinked && IsMadeForLink(*parameter) && !parameter->IsFromDatabase());
  const RDReportDefinition* parent = report.GetParentDefinition();
  const RDSubreportPromptingVarLinkObject* links =
      parent ? FindSubreportLinks(*parent, *report.GetDocument()) : nullptr;
  return used != (links ? links->GetLinks().GetSize() : 0);
}

}  // namespace vr
