// Groups, and the sections of all areas.
//
//   section           lines 2, kind 2, options (kSectionOptions in records.h), [attached objects 2]
//   group condition   4 unused, condition 2, direction 2, [named groups 2, 2 unused, top N 2,
//                     discard others 2]
//   named group       name, selection
//
// A number that stands for a section counts them from the top of the report, with the groups around the
// details. Files before version 4, and those with few sections, have no report header.
#include "engine/older/converter.h"
#include "engine/older/next_record.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/fields/field_definition.h"
#include "report/objects/report_object.h"
#include "values/record_position.h"

namespace vr {

namespace {

using namespace older;

constexpr uint16_t kSectionsWithReportHeader = 5;  // A file with a report header has at least so many.
// No section of the older designer was higher than a page.
constexpr uint16_t kMostLines = 1000;

constexpr StoredFields kSectionRecord{{14, 18, 20},
                                      {storedAt<&SectionRecord::lines>(0), storedAt<&SectionRecord::kind>(2),
                                       storedAt<&SectionRecord::attachedObjects>(18)}};

struct GroupForm {
  uint16_t condition = 0, direction = 0, namedGroups = 0, topN = 0;
  bool discardOthers = false;
};
using G = GroupForm;
constexpr StoredFields kGroupForm{
    {8, 16},
    {storedAt<&G::condition>(4), storedAt<&G::direction>(6), storedAt<&G::namedGroups>(8),
     storedAt<&G::topN>(12), storedAt<&G::discardOthers>(14)}};

struct AreaOfKind {
  uint16_t kind;
  AreaKind area;
  bool header;
};
constexpr AreaOfKind kAreas[] = {
    {kReportHeader, AreaKind::Report, true}, {kPageHeader, AreaKind::Page, true},
    {kDetails, AreaKind::Detail, true},      {kReportFooter, AreaKind::Report, false},
    {kPageFooter, AreaKind::Page, false},    {kLastSection, AreaKind::Report, false},
};

ErrorCode readSectionRecord(QMTLVFile& file, SectionRecord& record) {
  std::string data;
  if (auto e = readRecord(file, kSection, data)) return e;
  if (auto e = kSectionRecord.read(data, record)) return e;
  if (auto e = kSectionOptions.read(data, record.options)) return e;
  // In the shorter form the page's header and footer count as kept together, and the footer as at the bottom.
  if (data.size() < kSectionOptions.longest()) {
    const bool isOfPage = record.kind == kPageHeader || record.kind == kPageFooter;
    record.options.keepTogether |= isOfPage;
    record.options.atBottomOfPage = record.kind == kPageFooter;
  }
  return record.lines > kMostLines ? QMSetError(error::invalidTlvRecord) : 0;
}

// A page's own header and footer cannot break the page. The report header comes first, and needs no new page.
void copyOptions(const SectionOptions& from, RDSectionOptionsInstance& to) {
  const bool isOfPage = to.kind == AreaKind::Page;
  to.newPageBefore = from.newPageBefore && !isOfPage && !(to.kind == AreaKind::Report && to.header);
  to.newPageAfter = from.newPageAfter && !isOfPage;
  to.keepTogether = from.keepTogether;
  to.suppressIfBlank = from.suppressIfBlank;
  to.resetPageNumberAfter = from.resetPageNumber;
  to.printAtBottomOfPage = from.atBottomOfPage;
}

// A section that is hidden in the older report still shows to a user who drills down to it. Only those of the
// page are suppressed for good.
void applyToArea(const SectionOptions& from, RDArea& area) {
  RDSectionOptionsInstance& to = area.GetOptions().edit();
  copyOptions(from, to);
  (to.kind == AreaKind::Page ? to.suppress : to.hideForDrillDown) = !from.shown;
  area.GetSections()[0]->GetDesignOptions().edit().keepTogether = from.keepTogether;
}

void suppressSections(RDArea& area) {
  for (auto& section : area.GetSections()) section->GetDesignOptions().edit().suppress = true;
}

void raiseToObjects(RDSection& section) {
  section.SetHeight(std::max(section.GetHeight(), section.GetMinimumHeight()));
}

}  // namespace

void RDLegacyReportConverter::applyOptions(const SectionOptions& from, RDSection& section) {
  RDSectionOptionsInstance& to = section.GetDesignOptions().edit();
  copyOptions(from, to);
  to.suppress = !from.shown;
}

// The report footer may hold two of the older sections, so each keeps its options in the sections of its
// lines. Only the area can hold these together, and then the other section stays with them.
void RDLegacyReportConverter::applyToLines(const SectionOptions& from, RDArea& area, int32_t first) {
  const int32_t last = area.GetSections().GetSize() - 1;
  for (int32_t i = first; i <= last; ++i) {
    RDSection& section = *area.GetSections()[i];
    applyOptions(from, section);
    RDSectionOptionsInstance& options = section.GetDesignOptions().edit();
    options.newPageBefore &= i == first;
    options.newPageAfter &= i == last;
    options.resetPageNumberAfter &= i == last;
    options.printAtBottomOfPage &= first == last;
  }
  if (first == last || !from.shown) return;
  RDSectionOptionsInstance& ofArea = area.GetOptions().edit();
  ofArea.keepTogether |= from.keepTogether;
  ofArea.printAtBottomOfPage |= from.atBottomOfPage;
}

// ---- Numbers of sections

// From the top: [report header,] page header, group headers, details, group footers, [report footer,] page
// footer [, last section]. The header's count of sections leaves out those of groups. Only a file with a
// report header has a last section.
std::optional<RDLegacyReportConverter::Band> RDLegacyReportConverter::findBand(uint16_t number) const {
  const int n = header_.groups, sections = header_.sections, i = number;
  const Band reportHeader{report_.GetReportAreaPair(), true, false},
      pageHeader{report_.GetPageAreaPair(), true, false};
  const Band pageFooter{report_.GetPageAreaPair(), false, false};
  const Band details{report_.GetDetailArea(), true, false};
  auto reportFooter = [&](bool isLast) {
    return Band{report_.GetReportAreaPair(), false, isLast};
  };
  auto group = [&](int index, bool header) {
    return Band{report_.GetGroupAreaPair(uint16_t(index)), header, false};
  };
  const int last = sections + 2 * n - 1;
  if (hasReportHeader()) {
    if (i == 0) return reportHeader;
    if (i == 1) return pageHeader;
    if (i <= n + 1) return group(i - 2, true);
    if (i == n + 2) return details;
    if (i <= 2 * n + 2) return group(2 * n + 2 - i, false);
    if (i == last - 1) return pageFooter;
    if (i == last) return reportFooter(true);
    if (i == 2 * n + 3) return reportFooter(false);
  } else {
    if (i == 0) return pageHeader;
    if (i <= n) return group(i - 1, true);
    if (i == n + 1) return details;
    if (i <= 2 * n + 1) return group(2 * n + 1 - i, false);
    if (i == last) return pageFooter;
    if (i == 2 * n + 2) return reportFooter(false);
  }
  return {};
}

bool RDLegacyReportConverter::hasReportHeader() const {
  return !isBefore(4) && header_.sections >= kSectionsWithReportHeader;
}

RDSection* RDLegacyReportConverter::findSection(uint16_t number) const {
  const std::optional<Band> band = findBand(number);
  if (!band) return nullptr;
  if (band->isLast && lastSection_) return lastSection_;
  // Objects that were attached to a section may have got one before its lines.
  const RDArea& area = band->pair->GetArea(band->header);
  for (const SectionLines& table : lines_)
    if (table.first->GetArea() == &area && table.first != lastSection_) return table.first;
  return area.GetSections()[0];
}

// ---- Sections

ErrorCode RDLegacyReportConverter::ReadSection(QMTLVFile& file) {
  if (isNext(file, kCrossTab)) return ReadCrossTab(file);
  SectionRecord record;
  if (auto e = readSectionRecord(file, record)) return e;
  const auto* place = std::ranges::find(kAreas, record.kind, &AreaOfKind::kind);
  if (place == std::end(kAreas)) return QMSetError(error::invalidTlvRecord);
  const RDSection* section = report_.GetSection(place->area, 0, 0, place->header);
  hasReportFooter_ |= record.kind == kReportFooter;
  return fillArea(file, record, *section->GetArea());
}

ErrorCode RDLegacyReportConverter::readSectionInto(QMTLVFile& file, RDSection& section) {
  SectionRecord record;
  RDSection* last = nullptr;
  if (auto e = readSectionRecord(file, record)) return e;
  applyOptions(record.options, section);
  // false: a line that grows begins no new section.
  if (auto e = layLines(file, record, false, section, last)) return e;
  if (auto e = ReadAttachedObjects(file, record.attachedObjects, section)) return e;
  raiseToObjects(section);
  return 0;
}

// Fills the area's first section, or for the last section of the report another one in the report footer.
ErrorCode RDLegacyReportConverter::fillArea(QMTLVFile& file, const SectionRecord& stored, RDArea& area) {
  SectionRecord record = stored;
  RDSection* first = area.GetSections()[0];
  if (record.kind == kLastSection && hasReportFooter_) {
    first = lastSection_ = &addSection(area, area.GetSections().GetSize());
    first->GetDesignOptions().edit().keepTogether = record.options.keepTogether;
  }
  // Usually the section's options become those of its area. Where the area has another section besides, each
  // keeps its own. The last section has the report footer beside it if the file has one: then the count of
  // sections is even (see findBand).
  const bool besideCrossTab = record.kind == kDetails && crossTabSection_;
  const bool hasOwnOptions =
      record.kind == kReportFooter || besideCrossTab || (first == lastSection_ && header_.sections % 2 == 0);
  if (record.options.suppressIfBlank && !besideCrossTab) {
    if (!hasOwnOptions) applyToArea(record.options, area);
    area.GetOptions().edit().suppressIfBlank = false;
    if (auto e = layLinesSingly(file, record, *first)) return e;
    if (hasOwnOptions) applyToLines(record.options, area, first->GetIdentifier().index);
    report_.BuildSectionList();
    return 0;
  }

  if (besideCrossTab) record.options.suppressIfBlank = false;
  if (!hasOwnOptions) applyToArea(record.options, area);
  RDSection* last = first;
  if (auto e = layLines(file, record, !besideCrossTab, *first, last)) return e;
  if (last != first && record.attachedObjects) {
    // The attached objects lie behind all of the sections.
    first = &addSection(area, first->GetIdentifier().index);
    RDSectionOptionsInstance& options = first->GetDesignOptions().edit();
    options.underlaySection = true;
    options.keepTogether = record.options.keepTogether;
  }
  if (auto e = ReadAttachedObjects(file, record.attachedObjects, *first)) return e;
  raiseToObjects(*first);
  if (hasOwnOptions) applyToLines(record.options, area, first->GetIdentifier().index);
  report_.BuildSectionList();
  return 0;
}

// The caller has the report list its sections again, once for all that it adds.
RDSection& RDLegacyReportConverter::addSection(RDArea& area, int32_t index) {
  RDAreaPair& pair = *area.GetAreaPair();
  RDSection& section = pair.InsertSection(pair.CreateSection(area.GetIdentifier().header, uint16_t(index)));
  section.SetHeight(0);
  return section;
}

// ---- Groups

ErrorCode RDLegacyReportConverter::CreateGroups(uint16_t count) {
  if (count > GroupPath::kMostLevels) return QMSetError(error::invalidTlvRecord);
  while (count--)
    report_.InsertGroupAreaPair(std::make_unique<RDGroupAreaPair>(report_.GetNumberOfGroups(), &report_));
  return 0;
}

int32_t older::groupConditionOf(const RDFieldDefinition* field, uint16_t stored, VRSortDirection direction) {
  const FieldType type = field ? field->GetValueType() : FieldType::Unknown;
  const bool isKnown = !GetGroupConditionName(type, stored).empty();
  return isKnown && (direction == vrOriginalOrder || !ConditionNeedsOriginalOrder(type, stored)) ? stored : 0;
}

ErrorCode RDLegacyReportConverter::ReadGroups(QMTLVFile& file, uint16_t count) {
  for (uint16_t i = 0; i < count; ++i)
    if (auto e = readGroup(file, *report_.GetGroupAreaPair(i))) return e;
  return 0;
}

ErrorCode RDLegacyReportConverter::readGroup(QMTLVFile& file, RDGroupAreaPair& group) {
  std::string data, name;
  if (auto e = readRecord(file, kGroupCondition, data)) return e;
  GroupForm form;
  if (auto e = kGroupForm.read(data, form)) return e;
  if (form.direction > vrSpecifiedOrder) return QMSetError(error::invalidTlvRecord);

  RDFieldDefinition* field = nullptr;
  if (isNext(file, kFieldHeader))
    if (auto e = ReadFieldReference(file, field, name)) return e;
  // Before version 4, groups of a boolean field always stand in original order.
  if (field && field->GetValueType() == FieldType::Boolean && isBefore(4)) form.direction = vrOriginalOrder;
  const auto direction = VRSortDirection(form.direction);
  RDGroupOptions options(field, groupConditionOf(field, form.condition, direction), direction);
  options.SetTopOrBottomN(form.topN, form.discardOthers);
  if (auto e = readGroupOrder(file, form.namedGroups, options)) return e;
  if (isNext(file, kFieldHeader))  // the two fields that may follow the names: see records.h
    if (auto e = ReadFieldList(file, 2)) return e;
  group.SetGroupCondition(options);

  for (const bool header : {true, false}) {
    SectionRecord record;
    if (auto e = readSectionRecord(file, record)) return e;
    if (auto e = fillArea(file, record, group.GetArea(header))) return e;
  }
  return 0;
}

ErrorCode RDLegacyReportConverter::readGroupOrder(QMTLVFile& file, uint16_t namedGroups,
                                                  RDGroupOptions& options) {
  std::string data;
  RDValueRangeList named;
  while (namedGroups--) {
    if (auto e = readRecord(file, kNamedGroup, data)) return e;
    Texts texts(data);
    RDValueRange& range = named.ranges.emplace_back();
    range.name = texts.next();
    range.condition = texts.next();
  }
  if (!named.ranges.empty()) options.SetSpecifiedGroups(&named);
  if (isNext(file, kOthersName)) {
    if (auto e = readRecord(file, kOthersName, data)) return e;
    options.SetSpecifiedOthersName(textOf(data));
  }
  if (isNext(file, kTopNOthersName)) {
    if (auto e = readRecord(file, kTopNOthersName, data)) return e;
    options.SetTopNOthersName(textOf(data));
  }
  return 0;
}

// ---- After the layout

// A report without a report header shows none, and no report footer unless that has objects.
void RDLegacyReportConverter::FixReportAreas() {
  if (hasReportHeader()) return;
  RDAreaPair& report = *report_.GetReportAreaPair();
  suppressSections(report.GetHeaderArea());
  if (report.GetFooterArea().GetSections()[0]->GetObjects().IsEmpty())
    suppressSections(report.GetFooterArea());
}

// Where an area of the page is suppressed, its sections are suppressed instead, so that the user can show
// each of them again.
void RDLegacyReportConverter::FixPageAreas() {
  for (const bool header : {true, false}) {
    RDArea& area = report_.GetPageAreaPair()->GetArea(header);
    if (!area.GetOptions()->suppress) continue;
    suppressSections(area);
    area.GetOptions().edit().suppress = false;
  }
}

}  // namespace vr
