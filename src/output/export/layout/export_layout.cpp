/*
 * Describes a report's design as a tree of records for an export library, from the report through
 * areas and sections to objects. Build first settles which report is viewed and whether its
 * details are a grid, since the describing methods depend on both, then makes the tree and last
 * fills in XML attributes that refer to objects. The interface version decides whether the library
 * gets areas or the older blocks. Records live in the arena until Clear, and Find leads from a
 * record back to the part of the report that it describes.
 */
#include "output/export/layout/export_layout.h"

#include "framework/document/summary_info.h"
#include "framework/print/printer.h"
#include "output/export/layout/design_formats.h"
#include "report/bands/areas.h"
#include "report/definition/report_definition.h"
#include "report/definition/sort_field.h"
#include "report/document/report_document.h"
#include "report/fields/formula_field.h"
#include "report/needs/automation.h"

namespace vr {
namespace {

ExportAreaKind exportKindOf(const RDAreaIdentifier& area) {
  switch (area.kind) {
    case AreaKind::Page: return area.header ? ExportAreaKind::PageHeader : ExportAreaKind::PageFooter;
    // In area records, the report's footer has the number that a subreport's has among blocks.
    case AreaKind::Report:
      return area.header ? ExportAreaKind::ReportHeader : ExportAreaKind::SubreportFooter;
    case AreaKind::Group: return area.header ? ExportAreaKind::GroupHeader : ExportAreaKind::GroupFooter;
    default: return ExportAreaKind::Details;
  }
}

// One section with an object is enough.
bool hasObjects(const RDArea& area) {
  return std::ranges::any_of(area.GetSections(), [](auto& s) { return !s->GetObjects().IsEmpty(); });
}

// Whether a condition changes variables, from which formulas elsewhere may go on.
bool hasConditionThatCounts(const RDArea& area) {
  // Page areas never count here, whatever their conditions assign.
  if (area.GetIdentifier().kind == AreaKind::Page) return false;
  FieldCollector fields;
  area.GetOptions().GetUsedFields(fields, kAllFields);
  for (const auto& section : area.GetSections())
    section->GetSectionOptions().GetUsedFields(fields, kAllFields);
  // Fields other than formulas fail the cast and are passed over; a formula counts if it assigns a
  // global or shared variable.
  return std::ranges::any_of(fields, [](const RDFieldDefinition* field) {
    auto* formula = dynamic_cast<const RDFormulaFieldDefinition*>(field);
    return formula && formula->GetProperties().AssignsGlobalOrShared;
  });
}

// A group's name may show elsewhere, but only the records of its areas tell what kind of name that is.
bool speaksForEmptyGroup(const RDArea& area) {
  const RDAreaPair& pair = *area.GetAreaPair();
  // If the footer has objects, it gets a record anyway and carries the group's description. Only
  // when it has none must the header be listed, even without objects of its own.
  return pair.IsGroupPair() && area.GetIdentifier().header && !hasObjects(pair.GetFooterArea());
}

}  // namespace

ErrorCode ExportLayout::Build(RDReportDocument& document, const std::string& reportFileName,
                              const ExportReportInfo*& info) {
  // The caller sees null unless everything succeeds: `made` is handed over only after the last
  // step.
  info = nullptr;
  // Set before anything is described, because view levels, the grid and the report's kind are all
  // decided by comparing with viewed_.
  viewed_ = document.GetReportDefinition();
  gridOfDetails_ = settings_.interfaceVersion < kExportVersion500 ? findGridOfDetails(*viewed_) : nullptr;
  return guarded([&] {
    const ExportReportInfo* made = describeReport(document, reportFileName);
    // Has to wait until the whole tree exists, as an attribute may refer to an object that is
    // described later than the tag.
    resolveXmlSources();
    info = made;
  });
}

ExportSource ExportLayout::Find(const void* record) const {
  // A record that is not known gives an empty source, so callers test the pointer that they need.
  const auto found = sources_.find(record);
  return found == sources_.end() ? ExportSource{} : found->second;
}

void ExportLayout::Clear() {
  // The maps hold addresses of records in the arena and have to go together with it. Otherwise a
  // new record at a reused address could be found under an old source.
  sources_.clear();
  fields_.clear();
  objects_.clear();
  xmlSources_.clear();
  arena_.Clear();
}

// ---- The report as a whole

// A subreport may also be exported by itself, in a view of its own.
const ExportReportInfo* ExportLayout::describeReport(RDReportDocument& document, std::string_view fileName) {
  auto& info = arena_.Make<ExportReportInfo>();
  RDReportDefinition& report = *document.GetReportDefinition();
  // A subreport gives its own name as title, no comments and no names of a printer.
  const bool isMain = !document.IsSubreport();
  info.fileName = arena_.TextOrNull(fileName);
  info.title = arena_.Text(isMain ? document.GetSummaryTitle() : document.GetReportName());
  info.comments = arena_.Text(isMain ? document.GetSummaryComments() : std::string());
  constexpr uint16_t kGrid = 3;  // one more than the kinds of ReportKind
  info.kind = gridOfDetails_ && &report == viewed_ ? kGrid : uint16_t(report.settings.kind);
  info.interfaceVersion = settings_.interfaceVersion;

  Printer* printer = report.GetPrinter();
  DEVNAMES names;
  std::optional<DEVMODE> settings;
  if (isMain && printer && printer->GetDeviceNames(names, settings)) {
    info.printerName = arena_.Text(names.device);
    info.printerDriver = arena_.Text(names.driver);
    info.printerPort = arena_.Text(names.port);
  }
  PageMargins margins;
  report.GetPageMargins(margins);  // It fills them in, whatever it answers.
  info.marginLeft = margins.left;
  info.marginRight = margins.right;
  info.marginTop = margins.top;
  info.marginBottom = margins.bottom;
  // Unlike the names, the paper size is also taken from a subreport's printer. Without a printer,
  // UnPrinter supplies it.
  const Size paper = printer ? printer->GetPaperSize() : UnPrinter().GetPaperSize();
  info.pageWidth = paper.cx;
  info.pageHeight = paper.cy;

  const auto selection = [&](const RDFormulaFieldDefinition* formula) {
    // A formula that is missing or has no text becomes null, so the library sees no selection at
    // all.
    return formula && formula->HasText() ? describeField(formula) : nullptr;
  };
  info.recordSelection = selection(report.GetRecordSelectionFormula());
  info.groupSelection = selection(report.GetGroupSelectionFormula());
  const auto sorts = [&](auto& sortFields) {
    std::vector<const ExportSortKey*> keys;
    for (auto& sort : sortFields) {
      auto& key = arena_.Make<ExportSortKey>();
      key.field = describeField(sort->GetField());
      key.direction = uint16_t(sort->GetDirection());
      keys.push_back(&key);
    }
    return arena_.List(keys);
  };
  info.groupSorts = sorts(report.GetGroupSortFields());
  info.recordSorts = sorts(report.GetRecordSortFields());

  if (settings_.interfaceVersion >= kExportVersion500) info.columns = describeColumns(report.settings.layout);

  // Only one of these lists is filled: areas from kExportVersion500 on, blocks below it.
  std::vector<const ExportAreaInfo*> areas;
  std::vector<const ExportSectionBlock*> blocks;
  // The order is that of the pairs, each header directly before its own footer, and not the order
  // in which pages print them.
  for (auto& pair : report.GetAreaPairs())
    for (RDArea* area : {&pair->GetHeaderArea(), &pair->GetFooterArea()}) {
      if (settings_.interfaceVersion >= kExportVersion500) {
        // An area without objects is still listed if its conditions change variables or if it has
        // to stand for its group. Blocks have no such exceptions.
        if (hasObjects(*area) || hasConditionThatCounts(*area) || speaksForEmptyGroup(*area))
          areas.push_back(describeArea(*area));
      } else if (hasObjects(*area)) {
        blocks.push_back(describeBlock(*area));
      }
    }
  if (!isMain && settings_.interfaceVersion < kExportVersion500) addEmptyPageBlocks(blocks);
  info.areas = arena_.List(areas);
  info.blocks = arena_.List(blocks);

  if (settings_.isXml) info.xmlName = describeXmlTag(report.GetXmlTag());
  info.xmlOption = report.settings.xmlOption;
  info.xmlValue = report.settings.xmlValue;
  info.xmlText = arena_.TextOrNull(report.settings.xmlText);
  return &info;
}

const ExportColumnsInfo* ExportLayout::describeColumns(const SectionLayoutRecord& layout) {
  auto& columns = arena_.Make<ExportColumnsInfo>();
  columns.labelName = arena_.Text(layout.labelName);
  columns.labelText = arena_.Text(layout.labelText);
  columns.width = layout.width;
  columns.height = layout.height;
  columns.horizontalGap = layout.horizontalGap;
  columns.verticalGap = layout.verticalGap;
  columns.direction = uint16_t(layout.printingDirection);
  return &columns;
}

// ---- Areas and sections

const ExportAreaInfo* ExportLayout::describeArea(RDArea& area) {
  // The record is made together with its source, which is what Find answers for it later.
  auto& info = make<ExportAreaInfo>({.area = &area});
  info.kind = exportKindOf(area.GetIdentifier());
  info.group = describeGroup(area);
  info.details = describeDetails(area);
  info.format = describeOptions(area);
  std::vector<const ExportSectionInfo*> sections;
  for (auto& section : area.GetSections()) sections.push_back(describeSection(*section));
  info.sections = arena_.List(sections);
  if (settings_.isXml) info.xmlName = describeXmlTag(area.GetXmlTag());
  return &info;
}

const ExportSectionInfo* ExportLayout::describeSection(RDSection& section) {
  auto& info = make<ExportSectionInfo>({.section = &section});
  info.height = section.GetHeight();
  info.format = describeOptions(*section.GetArea(), &section);
  std::vector<const ExportReportObjectInfo*> objects;
  for (auto& object : section.GetObjects()) objects.push_back(&describeObject(*object));
  info.objects = arena_.List(objects);
  if (settings_.isXml) info.xmlName = describeXmlTag(section.GetXmlTag());
  return &info;
}

const ExportSectionFormat* ExportLayout::describeOptions(const RDArea& area, const RDSection* section) {
  // Without a section, the record describes the options of the area as a whole.
  ExportSectionFormat& record =
      DescribeSectionFormat(arena_, section ? section->GetSectionOptions() : area.GetOptions());
  record.changedByClient = section && hasFormatEvent(*section);
  // Comes after changedByClient is set, because an area outside the view has that flag taken away
  // again.
  AdjustToView(record, area, !section);
  return &record;
}

uint16_t ExportLayout::viewLevelOf(const RDArea& area) const {
  // Drilling down concerns only the viewed report. Areas of any other report, such as a subreport
  // within it, get level 0 and stay as designed.
  return area.GetReportDefinition() == viewed_ ? settings_.drillDownLevel : uint16_t(0);
}

void ExportLayout::AdjustToView(ExportSectionFormat& record, const RDArea& area, bool wholeArea) const {
  const int32_t viewLevel = viewLevelOf(area);
  if (viewLevel == 0) return;
  const AreaKind kind = area.GetIdentifier().kind;
  const int32_t group = area.GetAreaPair()->GetGroupNumber() - 1;  // from 0, but levels of views from 1
  // At view level 2, group 0 lies outside and is hidden, as are page and report areas. Groups 1
  // and 2 are open, and group 3 keeps its design. Details are open if the report has at most two
  // groups.
  const bool isOutside = kind == AreaKind::Page || kind == AreaKind::Report ||
                         (kind == AreaKind::Group && group < viewLevel - 1);
  // The group that is viewed, and the level inside it, show even if they are hidden for drilling down.
  const bool isOpen = kind == AreaKind::Group ? group <= viewLevel
                                              : viewLevel >= area.GetReportDefinition()->GetNumberOfGroups();
  if (isOutside) {
    // Applies to sections as well as to areas. The fixed 0 comes with a null, so no formula is
    // left to show them again.
    record.shown = {0, nullptr};
    record.changedByClient = 0;
  } else if (wholeArea && isOpen) {
    // Only the area as a whole is opened; its sections keep their own setting.
    record.shownForDrillDown = {1, nullptr};
  }
}

const ExportGroupInfo* ExportLayout::describeGroup(const RDArea& area) {
  // The cast below relies on this test.
  if (!area.GetAreaPair()->IsGroupPair()) return nullptr;
  const auto& pair = static_cast<const RDGroupAreaPair&>(*area.GetAreaPair());
  const RDGroupOptions& options = pair.GetGroupOptions();
  auto& group = arena_.Make<ExportGroupInfo>();
  group.number = uint16_t(pair.GetGroupNumber());
  group.field = describeField(options.GetConditionField());
  group.condition = uint16_t(options.GetCondition());
  group.direction = uint16_t(options.GetSortDirection());
  group.keepTogether = pair.keepGroupTogether;
  group.repeatHeader = pair.repeatGroupHeader;
  // Any one of three things sets this: a source for the names, a top or bottom N, or a specified
  // order.
  group.hasOwnNames =
      options.groupNameSource || options.GetTopOrBottomN() || options.GetSortDirection() == vrSpecifiedOrder;
  return &group;
}

const ExportDetailsInfo* ExportLayout::describeDetails(const RDArea& area) {
  // Areas of other kinds get null, which tells them apart from details without a grid.
  if (area.GetIdentifier().kind != AreaKind::Detail) return nullptr;
  auto& details = arena_.Make<ExportDetailsInfo>();
  details.multipleColumns = area.GetReportDefinition()->settings.kind == ReportKind::MultipleColumns;
  if (gridOfDetails_ && area.GetReportDefinition() == viewed_) details.grid = describeGrid(*gridOfDetails_);
  return &details;
}

// ---- XML

const ExportXmlName* ExportLayout::describeXmlTag(const RDXmlTag& tag) {
  auto& record = arena_.Make<ExportXmlName>();
  record.suppressed = tag.suppressed;
  record.tag = arena_.Text(tag.name);
  const auto& attributes = tag.GetAttributes();
  // Made at its full size at once, because xmlSources_ keeps pointers to single parts until they
  // are resolved.
  ExportXmlPart* parts = arena_.Array<ExportXmlPart>(attributes.size());
  for (size_t i = 0; i < attributes.size(); ++i) {
    parts[i].name = arena_.Text(attributes[i].name);
    // The object may have no record yet, so the part is only noted here. Plain text is copied into
    // the arena straight away.
    if (attributes[i].sourceObject)
      xmlSources_.push_back({&parts[i], attributes[i].sourceObject});
    else
      parts[i].value = arena_.Text(attributes[i].text);
  }
  record.count = uint32_t(attributes.size());
  record.attributes = parts;
  return &record;
}

void ExportLayout::resolveXmlSources() {
  // An object that was never described, for instance because its area was left out, gives its
  // attribute an empty text instead of a source.
  for (const XmlSource& one : xmlSources_)
    if (const auto found = objects_.find(one.object); found != objects_.end())
      one.part->source = found->second;
    else
      one.part->value = "";
  // Emptied so that a later Build does not write to these parts again.
  xmlSources_.clear();
}

}  // namespace vr
