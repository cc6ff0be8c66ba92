// Before records are saved or exported, the pass gives each object that shows more than the report's own
// records, as subreports, OLAP grids and charts of these do, what it needs for each of its instances. So the
// file has it too.
//
// It goes through the records as pages do, and passes over what nobody sees: suppressed bands, and records
// within a group where only headers and footers have such objects. Where only the pages can tell, as for a
// page header that is linked to its first record, for a link that counts, or for the OLAP grids of a
// subreport, all of them are formatted. What the pages of a drill-down show is there too, except where only
// those could tell: it is read when somebody opens one. So are subreports on demand, of which the file has
// those that were opened.
#include "engine/datasources/all_pages.h"
#include "engine/datasources/data_source.h"
#include "olap/cubes/slice_condition.h"
#include "olap/grid/olap_grid_object.h"
#include "olap/values/grid_store.h"
#include "report/bands/areas.h"
#include "report/bands/section.h"
#include "report/definition/formatted_report.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/constant_fields.h"
#include "report/fields/formula_field.h"
#include "report/fields/print_state.h"
#include "report/needs/charts.h"
#include "report/objects/object_format.h"
#include "report/objects/subreport_links.h"
#include "report/objects/subreport_object.h"
#include "report/selection/intervals.h"
#include "report/sources/data_source_manager.h"
#include "report/sources/parameters.h"
#include "report/sources/source_work.h"
#include "report/sources/subreport_source.h"

namespace vr {
namespace {

using FieldList = std::vector<RDFieldDefinition*>;
using FormulaList = std::vector<RDFormulaFieldDefinition*>;

// What its links take from each record of the report.
FieldList linkedFieldsOf(const RDReportObject& object) {
  FieldList fields;
  if (const auto* links = static_cast<const RDSubreportObject&>(object).GetPromptingVarLinks())
    for (const auto& link : links->GetLinks())
      if (RDFieldDefinition* field = link->GetMainReportField(); field && !field->IsPromptingVarField())
        fields.push_back(field);
  return fields;
}

// The subreport's data sources count as needed in this run: AddChild notes it, also for those that are there.
void keepSourcesOf(const RDReportObject& object, DSDataSourceBase& parent) {
  const RDReportDocument* subreport = static_cast<const RDSubreportObject&>(object).GetSubreportDocument();
  for (DSDataSourceBase* child : parent.GetChildren())
    if (child->GetDocument() == subreport) parent.AddChild(*child);
}

ErrorCode readSubreport(RDReportObject& object, const InstanceRun& run, DSRecordReader& reader, bool& ready) {
  ready = static_cast<RDSubreportObject&>(object).LacksRecord(reader);
  return ready ? 0 : object.RefreshData(run, reader, ready);
}

// The grid itself, or that whose values a chart or a map shows; null if there is none.
const RDOlapGridObject* shownOlapGrid(const RDReportObject& object) {
  const auto* chart = dynamic_cast<const AnalysisContents*>(&object);
  const RDReportObject* grid = chart ? chart->GetShownGrid() : &object;
  return grid && grid->IsOlapGridObject() ? static_cast<const RDOlapGridObject*>(grid) : nullptr;
}

FieldList sliceFieldsOf(const RDReportObject& object) {
  FieldList fields;
  for (const auto& slice : shownOlapGrid(object)->GetDefinition().GetSlices())
    std::ranges::copy(slice->GetFields(), std::back_inserter(fields));
  return fields;
}

ErrorCode readOlapGrid(RDReportObject& object, const InstanceRun& run, DSRecordReader& reader, bool& ready) {
  auto& store =
      static_cast<OlapGridStore&>(reader.GetDataSource()->GetDataSourceManager()->GetOlapGridStore());
  Ref<DSOLAPGrid> values;
  const ErrorCode failure = store.GetGridData(
      reader, const_cast<RDOlapGridObject&>(*shownOlapGrid(object)), values,
      run.readMissing ? OlapGridStore::WhenMissing::ReadCube : OlapGridStore::WhenMissing::GiveNull);
  ready = bool(values);
  return failure;
}

struct InstanceKind {
  bool (*isOne)(const RDReportObject&);
  FieldList (*fieldsOf)(const RDReportObject&);               // Their values tell its instances apart.
  void (*keepAll)(const RDReportObject&, DSDataSourceBase&);  // The instances belong to this run too.
  ErrorCode (*read)(RDReportObject&, const InstanceRun&, DSRecordReader&, bool& ready);
};
constexpr InstanceKind kInstanceKinds[] = {
    {[](auto& object) { return object.IsSubreportObject(); }, linkedFieldsOf, keepSourcesOf, readSubreport},
    {[](auto& object) { return shownOlapGrid(object) != nullptr; }, sliceFieldsOf,
     [](auto&, auto&) {},  // All are kept.
     readOlapGrid},
};

// Whether only pages know the values that tell the instances apart.
bool isLinkedToPages(const RDReportObject& object, const FieldList& fields) {
  return !fields.empty() &&
         (object.IsInPageArea() ||
          std::ranges::any_of(fields, [](RDFieldDefinition* field) { return dependsOnPages(*field); }));
}

bool hasOlapGridsWithin(const RDReportObject& object) {
  if (!object.IsSubreportObject() || object.IsOnDemand()) return false;
  const RDReportDefinition* subreport =
      static_cast<const RDSubreportObject&>(object).GetSubreportDefinition();
  return subreport && !subreport->GetOlapGrids().empty();
}

// The formula that hides what the format is for, if it has one.
template <class Attribute, class Format>
void addSuppressFormula(const Format& format, FormulaList& formulas) {
  if (format.HasFormula(Attribute::Suppress)) formulas.push_back(format.GetFormula(Attribute::Suppress));
}

// Whether all records of one of the group's instances have the same value. A group may join texts that differ
// in letter case.
bool isSameWithin(const RDGroupOptions& group, const RDFieldDefinition* field) {
  const FieldType type = field->GetValueType();
  return field == group.GetConditionField() && !group.HasCustomGroupOrder() && !group.GetTopOrBottomN() &&
         GetGroupConditionName(type, group.GetCondition()).empty() &&  // not by months, for example
         (!IsStringOrMemoType(type) || comparesLetterCase(*field));
}

bool isNeverShown(const RDReportObjectFormat& format) {
  return !format->shown && !format.HasFormula(ObjectAttribute::Suppress);
}

bool isOpened(const RDReportObject& onDemand) {
  const RDReportDocument* subreport = static_cast<const RDSubreportObject&>(onDemand).GetSubreportDocument();
  return subreport && subreport->GetDataSourceManager()->GetDataSourceCount();
}

bool mayOpenInDrillDown(const RDSectionOptions& ofArea) {
  return ofArea->hideForDrillDown || ofArea.HasFormula(SectionOption::HideForDrillDown);
}

class InstancePass {
 public:
  InstancePass(DSDataSource& source, const InstanceRun& run)
      : source_(&source), run_(run), report_(source.GetFormattedReport().GetDefinition()) {}
  ErrorCode Run(bool& usable);

 private:
  struct Instance {
    const InstanceKind* kind;
    RDReportObject* object;
    bool needsRecords;
  };
  struct Search {  // where an object's instances are found
    bool onPages = false, inRecords = false;
    bool alsoHidden = false;  // by its formats
  };
  struct Place {
    RDSection* section;  // Null if hidden instances count too.
    std::vector<Instance> instances;
  };
  struct Level {
    std::vector<Place> headers, footers;
  };

  uint16_t innermostLevelOfRecords() const;
  void collect();
  void collect(const RDArea&, std::vector<Place>&, uint16_t repeatedGroup = 0);
  Search searchFor(const RDReportObject&, const FieldList&, FormulaList hiding, uint16_t repeatedGroup) const;
  bool isSameOnEachPage(const FieldList&, uint16_t repeatedGroup) const;
  SkipLevel levelToSkip() const;
  ErrorCode goThroughRecords();
  ErrorCode visitRecord();
  ErrorCode visit(std::vector<Place>&);
  ErrorCode visit(Place&);
  bool isDone() const { return !waiting_ || (!usable_ && !run_.readMissing); }

  const DataSourceWatch source_;
  const InstanceRun run_;
  RDReportDefinition& report_;
  std::vector<Level> levels_;  // of the report, of its groups and of the details
  size_t waiting_ = 0;         // objects that are not done; those that need each record never are
  bool pagesTell_ = false;     // Which instances some of the objects have.
  bool usable_ = true;
  Ref<DSRecordReader> reader_;
};

// ---- The objects

// A query that ends above the details has one record for each of its innermost groups.
uint16_t InstancePass::innermostLevelOfRecords() const {
  for (const LevelRange range : source_->GetDataSourceManager()->GetLevelRanges())
    if (range.last > source_->GetDepth()) return range.last;
  return report_.GetNumberOfGroups() + 1;
}

void InstancePass::collect() {
  const uint16_t groups = report_.GetNumberOfGroups(), innermost = innermostLevelOfRecords();
  levels_.resize(groups + 2);
  for (uint16_t level = 0; level <= std::min(groups, innermost); ++level) {
    const RDAreaPair& pair = *report_.GetAreaPairForLevel(level);
    const bool repeats = level && report_.GetGroupAreaPair(level - 1)->repeatGroupHeader;
    collect(pair.GetHeaderArea(), levels_[level].headers, repeats ? level : 0);
    collect(pair.GetFooterArea(), levels_[level].footers);
  }
  if (innermost > groups) collect(report_.GetDetailArea()->GetHeaderArea(), levels_.back().headers);
  if (const RDAreaPair* page = report_.GetPageAreaPair())
    for (const bool header : {true, false}) collect(page->GetArea(header), levels_[0].headers);
}

void InstancePass::collect(const RDArea& area, std::vector<Place>& places, uint16_t repeatedGroup) {
  for (const auto& section : area.GetSections()) {
    const RDSectionOptions &ofArea = area.GetOptions(), &ofSection = section->GetSectionOptions();
    FormulaList hiding;
    addSuppressFormula<SectionOption>(ofArea, hiding);
    addSuppressFormula<SectionOption>(ofSection, hiding);
    const bool isHidden = hiding.empty() && (ofArea->suppress || ofSection->suppress);
    Place shown{&*section, {}}, all{nullptr, {}};
    for (const auto& object : section->GetObjects())
      for (const InstanceKind& kind : kInstanceKinds) {
        if (!kind.isOne(*object)) continue;
        const FieldList fields = kind.fieldsOf(*object);
        Search search = isHidden ? Search() : searchFor(*object, fields, hiding, repeatedGroup);
        search.onPages |= search.inRecords && hasOlapGridsWithin(*object);
        if (search.onPages || !search.inRecords) kind.keepAll(*object, *source_);
        pagesTell_ |= search.onPages;
        if (!search.inRecords) continue;
        (search.alsoHidden ? all : shown).instances.push_back({&kind, &*object, !fields.empty()});
        ++waiting_;
      }
    for (Place* found : {&shown, &all})
      if (!found->instances.empty()) places.push_back(std::move(*found));
  }
}

InstancePass::Search InstancePass::searchFor(const RDReportObject& object, const FieldList& fields,
                                             FormulaList hiding, uint16_t repeatedGroup) const {
  if (isNeverShown(*object.GetObjectFormat())) return {};
  const bool isLinked = isLinkedToPages(object, fields);
  if (object.IsOnDemand()) return {.inRecords = !isLinked && isOpened(object), .alsoHidden = true};
  if (isLinked) return {.onPages = true};
  if (repeatedGroup && !isSameOnEachPage(fields, repeatedGroup))
    return {.onPages = true, .inRecords = true, .alsoHidden = true};

  addSuppressFormula<ObjectAttribute>(*object.GetObjectFormat(), hiding);
  const RDSection& section = *object.GetSection();
  const bool comesAgain = repeatedGroup || section.GetAreaKind() == AreaKind::Page;
  const bool pagesHide = std::ranges::any_of(hiding, [&](RDFormulaFieldDefinition* condition) {
    return comesAgain || !condition->IsEmpty() || dependsOnPages(*condition);
  });
  if (!pagesHide) return {.inRecords = true};
  // In a drill-down, counters and pages begin anew, so it may show what the report's own pages hide.
  const bool mayDrillDown =
      report_.GetNumberOfGroups() || mayOpenInDrillDown(section.GetArea()->GetOptions());
  return {.onPages = !mayDrillDown, .inRecords = mayDrillDown, .alsoHidden = mayDrillDown};
}

bool InstancePass::isSameOnEachPage(const FieldList& fields, uint16_t repeatedGroup) const {
  return std::ranges::all_of(fields, [&](const RDFieldDefinition* field) {
    const int32_t level = groupLevelOf(*field);
    bool isSame = level >= 0 && level <= repeatedGroup;
    for (uint16_t group = 0; group < repeatedGroup; ++group)
      isSame |= isSameWithin(report_.GetGroupAreaPair(group)->GetGroupOptions(), field);
    return isSame;
  });
}

// ---- The records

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

// From the level of the innermost objects on, the first and the last record of a group are enough. But where
// groups are refused, that last one may be refused too.
SkipLevel InstancePass::levelToSkip() const {
  const RDFormulaFieldDefinition* selection = report_.GetGroupSelectionFormula();
  if ((selection && selection->HasText()) || source_->HasAlerts()) return {};
  uint16_t innermost = report_.GetNumberOfGroups() + 1;
  while (innermost && levels_[innermost].headers.empty() && levels_[innermost].footers.empty()) --innermost;
  return innermost > report_.GetNumberOfGroups() ? SkipLevel() : innermost;
}

ErrorCode InstancePass::goThroughRecords() {
  const SkipLevel skip = levelToSkip();
  reader_ = makeRef<DSRecordReader>(*source_);
  if (auto e = reader_->Open({}, nullptr, nullptr, skip, /*keepVariables=*/true)) return e;
  if (reader_->HasNoRecords()) {
    if (report_.GetSuppressPrintingIfNoRecords()) return 0;
    reader_->MarkCurrentEndsAndStarts();
  }
  for (;;) {
    if (auto e = visitRecord()) return e;
    if (isDone() || reader_->IsEndOfData() || reader_->IsLastRecord()) return 0;
    if (source_->CheckCancel(false)) return QMSetError(error::userCancelled);
    if (auto e = reader_->ReadNext(nullptr, skip)) return e;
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
    if (auto e = visit(place)) return e;
  }
  return 0;
}

ErrorCode InstancePass::visit(Place& place) {
  const FormulaContext context{reader_.get()};
  if (place.section) {
    std::shared_ptr<const RDSectionOptionsInstance> ofArea, ofSection;
    if (auto e = place.section->GetArea()->GetOptions().Evaluate(context, ofArea)) return e;
    if (auto e = place.section->GetSectionOptions().Evaluate(context, ofSection)) return e;
    if (ofArea->suppress || ofSection->suppress) return 0;
  }

  for (size_t i = 0; i < place.instances.size();) {
    const Instance instance = place.instances[i++];
    if (place.section) {
      std::shared_ptr<const RDReportObjectFormatInstance> format;
      if (auto e = instance.object->GetObjectFormat()->Evaluate(context, format)) return e;
      if (!format->shown) continue;
    }
    bool ready = false;
    if (auto e = instance.kind->read(*instance.object, run_, *reader_, ready)) return e;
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
  const SourceWork work(*this);
  const DataSourceWatch alive(this);
  const ErrorCode failure = guarded([&]() -> ErrorCode {
    // A subreport may be younger than the set.
    if (!set.AreValuesComplete(/*valueRequired=*/false))
      if (auto e = set.Fill(/*prompt=*/false)) return e;
    if (read && isFirstSetOfRun(set)) UpdateRunNumber();  // What the run does not need goes with the save.
    SetCancelled(false, CancelScope::OnlyThis);
    return InstancePass(*this, {set, read, direct}).Run(usable);
  });
  if (!failure) return 0;
  const bool isCancel = QMIsUserCancelled(failure);
  if (alive) {
    // What was there before a run that has come to nothing stays: AddChild notes it as needed.
    SetCancelled(false, CancelScope::WithChildren);
    for (DSDataSourceBase* child : GetChildren()) AddChild(*child);
  }
  return isCancel ? QMSetError(error::userCancelled) : QMSetError(error::objectInstancesFailed, failure);
}

}  // namespace vr
