// Before records are saved or exported, the pass gives each object that shows more than the report's own
// records, as a subreport does, what it needs for each of its instances. So the file has it too.
//
// It goes through the records as pages do, and passes over what no page shows: hidden bands, and records
// within a group where only headers and footers have such objects. Where only the pages can tell, as for a
// page header that is linked to its first record, all of them are formatted. Of subreports on demand the file
// has those that somebody has opened.
#include "engine/datasources/all_pages.h"
#include "engine/datasources/data_source.h"
#include "report/bands/areas.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_walk.h"
#include "report/fields/special_fields.h"
#include "report/objects/object_format.h"
#include "report/objects/subreport_links.h"
#include "report/objects/subreport_object.h"
#include "report/sources/data_source_manager.h"
#include "report/sources/parameters.h"
#include "report/sources/subreport_source.h"

namespace vr {
namespace {

using FieldList = std::vector<RDFieldDefinition*>;

// What its links take from each record of the report.
FieldList linkedFieldsOf(const RDReportObject& object) {
  FieldList fields;
  if (const auto* links = static_cast<const RDSubreportObject&>(object).GetPromptingVarLinks())
    for (const auto& link : links->GetLinks())
      if (RDFieldDefinition* field = link->GetMainReportField(); field && !field->IsPromptingVarField())
        fields.push_back(field);
  return fields;
}

void keepSourcesOf(const RDReportObject& object, DSDataSourceBase& parent) {
  const RDReportDocument* subreport = static_cast<const RDSubreportObject&>(object).GetSubreportDocument();
  for (DSDataSourceBase* child : parent.GetChildren())
    if (child->GetDocument() == subreport) parent.AddChild(*child);
}

struct InstanceKind {
  bool (RDReportObject::*isOne)() const;
  FieldList (*fieldsOf)(const RDReportObject&);               // Their values tell its instances apart.
  void (*keepAll)(const RDReportObject&, DSDataSourceBase&);  // Its instances belong to this run too.
};
constexpr InstanceKind kInstanceKinds[] = {
    {&RDReportObject::IsSubreportObject, linkedFieldsOf, keepSourcesOf},
};

// The formulas by which a format hides what it is for.
template <class Attribute, class Format>
FieldList formulasOf(const Format& format, std::initializer_list<Attribute> attributes) {
  FieldList formulas;
  for (Attribute attribute : attributes)
    if (format.HasFormula(attribute)) formulas.push_back(format.GetFormula(attribute));
  return formulas;
}

FieldList hidingFormulasOf(const RDSectionOptions& options) {
  return formulasOf(options, {SectionOption::Suppress, SectionOption::HideForDrillDown});
}

bool isOfGroup(const RDFieldDefinition* field) {
  return field->IsSummaryField() || field->IsGroupNameField();
}

bool isPrinted(const RDFieldDefinition* field) {
  return field->IsEvaluatedWhilePrintingRecords() && !isOfGroup(field);
}

// Whether it rests on the number of the page, or on that of all pages.
bool asksForPages(RDFieldDefinition* field) {
  FieldCollector fields;
  field->EnumerateFields(fields, kAllFields);
  return std::ranges::any_of(fields, [](const RDFieldDefinition* used) {
    const auto* special = dynamic_cast<const RDSpecialVarFieldDefinition*>(used);
    const int32_t type = special ? special->GetSpecialType() : -1;
    return type == vrSVTPageNumber || type == vrSVTTotalPageCount || type == vrSVTPageNofM;
  });
}

// Whether all records of one of the group's instances have the same value.
bool isSameWithin(const RDGroupOptions& group, const RDFieldDefinition* field) {
  return field == group.GetConditionField() && !group.HasCustomGroupOrder() && !group.GetTopOrBottomN() &&
         GetGroupConditionName(field->GetValueType(), group.GetCondition()).empty();
}

bool hides(const RDSectionOptionsInstance& options) {
  return options.suppress || options.hideForDrillDown;
}

class InstancePass {
 public:
  InstancePass(DSDataSource& source, const InstanceRun& run)
      : source_(&source), run_(run), report_(source.GetFormattedReport().GetDefinition()) {}
  ErrorCode Run(bool& usable);

 private:
  struct Instance {
    RDReportObject* object;
    bool needsRecords;
  };
  struct Place {
    RDSection* section;
    std::vector<Instance> instances;
  };
  struct Level {
    std::vector<Place> headers, footers;
    bool hasInstances() const {
      auto any = [](const Place& place) {
        return !place.instances.empty();
      };
      return std::ranges::any_of(headers, any) || std::ranges::any_of(footers, any);
    }
  };

  void collect();
  void collect(const RDArea&, std::vector<Place>&, uint16_t repeatedGroup = 0);
  bool isSameOnEachPage(const RDFieldDefinition*, uint16_t repeatedGroup) const;
  SkipLevel findSkipLevel() const;
  ErrorCode goThroughRecords();
  ErrorCode open();
  ErrorCode walk();
  ErrorCode visitRecord();
  ErrorCode visit(std::vector<Place>&);
  ErrorCode visit(Place&);
  bool isDone() const { return !waiting_ || (!usable_ && !run_.readMissing); }

  const DataSourceWatch source_;
  const InstanceRun run_;
  RDReportDefinition& report_;
  std::vector<Level> levels_;  // of the report, of its groups and of the details
  size_t waiting_ = 0;         // objects that are not done; those that need each record never are
  bool followsPrinting_ = false;
  bool pagesTell_ = false;  // Which instances some of the objects have.
  bool usable_ = true;
  SkipLevel skip_;
  Ref<DSRecordReader> reader_;
};

// ---- The objects

void InstancePass::collect() {
  const uint16_t groups = report_.GetNumberOfGroups();
  levels_.resize(groups + 2);
  for (uint16_t level = 0; level <= groups; ++level) {
    const RDAreaPair& pair = *report_.GetAreaPairForLevel(level);
    const bool repeats = level && report_.GetGroupAreaPair(level - 1)->repeatGroupHeader;
    collect(pair.GetHeaderArea(), levels_[level].headers, repeats ? level : 0);
    collect(pair.GetFooterArea(), levels_[level].footers);
  }
  collect(report_.GetDetailArea()->GetHeaderArea(), levels_.back().headers);
  if (const RDAreaPair* page = report_.GetPageAreaPair())
    for (const bool header : {true, false}) collect(page->GetArea(header), levels_[0].headers);
}

void InstancePass::collect(const RDArea& area, std::vector<Place>& places, uint16_t repeatedGroup) {
  const bool isOfPage = area.GetIdentifier().kind == AreaKind::Page;
  for (const auto& section : area.GetSections()) {
    const RDSectionOptions &ofArea = area.GetOptions(), &ofSection = section->GetSectionOptions();
    FieldList hiding = hidingFormulasOf(ofArea);
    std::ranges::copy(hidingFormulasOf(ofSection), std::back_inserter(hiding));
    const bool isHidden = hiding.empty() && (hides(*ofArea) || hides(*ofSection));
    Place place{&*section, {}};
    for (const auto& object : section->GetObjects())
      for (const InstanceKind& kind : kInstanceKinds) {
        if (!((*object).*kind.isOne)()) continue;
        const FieldList fields = kind.fieldsOf(*object);
        FieldList conditions = formulasOf(*object->GetObjectFormat(), {ObjectAttribute::Suppress});
        std::ranges::copy(hiding, std::back_inserter(conditions));
        const bool isLeftOut = isHidden || object->IsOnDemand();
        const bool isForPages =
            !isLeftOut && ((isOfPage && !fields.empty()) || std::ranges::any_of(fields, asksForPages) ||
                           std::ranges::any_of(conditions, asksForPages) ||
                           (repeatedGroup && !std::ranges::all_of(fields, [&](auto* field) {
                              return isSameOnEachPage(field, repeatedGroup);
                            })));
        if (isLeftOut || isForPages || !hiding.empty()) kind.keepAll(*object, *source_);
        pagesTell_ |= isForPages;
        if (isLeftOut || isForPages) continue;
        followsPrinting_ |= !conditions.empty() || std::ranges::any_of(fields, isPrinted);
        place.instances.push_back({&*object, !fields.empty()});
        ++waiting_;
      }
    if (!isOfPage || !place.instances.empty()) places.push_back(std::move(place));
  }
}

bool InstancePass::isSameOnEachPage(const RDFieldDefinition* field, uint16_t repeatedGroup) const {
  bool isSame = isOfGroup(field);
  for (uint16_t group = 0; group < repeatedGroup; ++group)
    isSame |= isSameWithin(report_.GetGroupAreaPair(group)->GetGroupOptions(), field);
  return isSame;
}

// ---- The records

// Formulas that count while printing must meet every record.
SkipLevel InstancePass::findSkipLevel() const {
  uint16_t level = source_->GetDataSourceManager()->GetServerGroupingLevel(*source_);
  if (!followsPrinting_) {
    uint16_t deepest = report_.GetNumberOfGroups() + 1;
    while (deepest && !levels_[deepest].hasInstances()) --deepest;
    level = std::min(level, deepest);
  }
  return level > report_.GetNumberOfGroups() ? SkipLevel() : level;
}

ErrorCode InstancePass::open() {
  skip_ = findSkipLevel();
  reader_ = makeRef<DSRecordReader>(*source_);
  if (followsPrinting_) {
    std::shared_ptr<SharedValueArray> totals;
    if (auto e = source_->CreateRunningTotals(totals)) return e;
    reader_->SetSharedValues(std::move(totals));
  }
  if (auto e = reader_->Open({}, nullptr, nullptr, skip_)) return e;
  if (const FLVariableValueSet* ofPage1 = source_->GetDocument()->GetVariableValues())
    if (auto e = reader_->SetVariableValues(ofPage1)) return e;
  if (!reader_->HasNoRecords()) return reader_->MatchSharedValues();
  reader_->MarkCurrentEndsAndStarts();
  return 0;
}

ErrorCode InstancePass::Run(bool& usable) {
  collect();
  if (waiting_)
    if (auto e = goThroughRecords()) return e;
  if (pagesTell_ && run_.readMissing) {
    if (auto e = formatAllPages(*source_, run_.parameters)) return e;
    if (!source_) return QMSetError(error::userCancelled);
  } else if (pagesTell_) {
    usable_ &= areAllPagesFormatted(*source_, run_.parameters);
  }
  usable &= usable_;
  return 0;
}

ErrorCode InstancePass::goThroughRecords() {
  ErrorCode failure = open();
  if (!failure && !(reader_->HasNoRecords() && report_.GetSuppressPrintingIfNoRecords())) failure = walk();
  if (!source_) return failure ? failure : QMSetError(error::userCancelled);
  const ErrorCode restored = reader_->RestoreVariables(nullptr);
  return failure ? failure : restored;
}

ErrorCode InstancePass::walk() {
  for (;;) {
    if (auto e = visitRecord()) return e;
    if (isDone() || reader_->IsEndOfData() || reader_->IsLastRecord()) return 0;
    if (source_->CheckCancel(false)) return QMSetError(error::userCancelled);
    if (auto e = reader_->ReadNext(nullptr, skip_)) return e;
  }
}

ErrorCode InstancePass::visitRecord() {
  const size_t details = levels_.size() - 1;
  if (reader_->StartsGroup())
    for (size_t level = reader_->GetStartLevel(); level < details; ++level)
      if (auto e = visit(levels_[level].headers)) return e;
  if (auto e = visit(levels_[details].headers)) return e;
  if (reader_->EndsGroup())
    for (size_t level = details; level-- > reader_->GetEndLevel();)
      if (auto e = visit(levels_[level].footers)) return e;
  return 0;
}

ErrorCode InstancePass::visit(std::vector<Place>& places) {
  for (Place& place : places) {
    if (isDone()) return 0;
    if (followsPrinting_)
      if (auto e = reader_->EvaluateSectionFormulas(*place.section)) return e;
    if (!place.instances.empty())
      if (auto e = visit(place)) return e;
  }
  return 0;
}

ErrorCode InstancePass::visit(Place& place) {
  const FormulaContext context{reader_.get()};
  std::shared_ptr<const RDSectionOptionsInstance> ofArea, ofSection;
  if (auto e = place.section->GetArea()->GetOptions().Evaluate(context, ofArea)) return e;
  if (auto e = place.section->GetSectionOptions().Evaluate(context, ofSection)) return e;
  if (hides(*ofArea) || hides(*ofSection)) return 0;

  for (size_t i = 0; i < place.instances.size();) {
    const Instance instance = place.instances[i++];
    if (instance.needsRecords && reader_->IsEndOfData()) continue;
    std::shared_ptr<const RDReportObjectFormatInstance> format;
    if (auto e = instance.object->GetObjectFormat()->Evaluate(context, format)) return e;
    if (!format->shown) continue;
    bool ready = false;
    if (auto e = instance.object->RefreshData(run_, *reader_, ready)) return e;
    if (!source_) return QMSetError(error::userCancelled);
    usable_ &= ready;
    if (instance.needsRecords) continue;
    place.instances.erase(place.instances.begin() + --i);
    --waiting_;
  }
  return 0;
}

}  // namespace

// Sets of parameters that differ only in those of subreports share a data source, and one run.
bool DSDataSource::isFirstSetOfRun(const DSReportParameters& set) const {
  for (const DSReportParameters* other : GetDocument()->GetParameterSets()) {
    const DSDataSourceParameters* own = other->Find(*GetDocument());
    if (own && GetDataSourceManager()->FindDataSourceForSubreport(*own) == this) return other == &set;
  }
  return true;
}

ErrorCode DSDataSource::BuildObjectInstances(DSReportParameters& set, bool& usable, bool read, bool direct) {
  const DataSourceWatch alive(this);
  const ErrorCode failure = guarded([&]() -> ErrorCode {
    // A subreport may be younger than the set.
    if (!set.AreValuesComplete(false))
      if (auto e = set.Fill(false)) return e;
    if (read && isFirstSetOfRun(set)) UpdateRunNumber();  // What the run does not need goes with the save.
    SetCancelled(false, CancelScope::OnlyThis);
    return InstancePass(*this, {set, read, direct}).Run(usable);
  });
  if (!failure) return 0;
  const bool isCancel = QMMakeCurrentError(failure)->HasCode(error::userCancelled);
  if (alive) {
    // What was there before a run that has come to nothing stays.
    SetCancelled(false, CancelScope::WithChildren);
    for (DSDataSourceBase* child : GetChildren()) AddChild(*child);
  }
  return isCancel ? QMSetError(error::userCancelled) : QMSetError(error::objectInstancesFailed, failure);
}

}  // namespace vr
