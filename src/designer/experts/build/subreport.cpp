// The step that places the expert's subreport or moves it, and links it.
#include "designer/experts/build/build_steps.h"
#include "designer/experts/subreport/subreport_choice.h"
#include "framework/draw/font_manager.h"
#include "framework/options/designer_options.h"
#include "report/bands/areas.h"
#include "report/bands/placed_objects.h"
#include "report/commands/objects/guided_move.h"
#include "report/commands/objects/insert_commands.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/objects/subreport_object.h"

namespace vr {
namespace {

// The section for a subreport: the last one of a header, or the first one of a footer.
const RDSection* findSection(const RDReportDefinition& report, const RDAreaIdentifier& area) {
  const RDAreaPair* pair = area.kind == AreaKind::Group    ? report.GetGroupAreaPair(area.groupNumber)
                           : area.kind == AreaKind::Detail ? report.GetDetailArea()
                                                           : report.GetReportAreaPair();
  if (!pair) return nullptr;
  const auto& sections = pair->GetArea(area.header).GetSections();
  return sections.IsEmpty() ? nullptr : sections[area.header ? sections.GetSize() - 1 : 0];
}

int32_t topBelowObjects(const RDSection& section, const RDReportObject* moved = nullptr) {
  const int32_t lowest = LowestObjectBottom(section, moved);
  return lowest > 0 ? lowest + ExpertBuild::kGap : 0;
}

ErrorCode insertNew(ExpertBuild& build, const RDReportDocument& subreport, const RDSection& section,
                    InsertSubreportCommand::Shown shown) {
  constexpr int32_t kHeight = 720, kWidthOfEmptyReport = 8640;  // half an inch, 6 inches
  const LogicalFont* font = GetNewObjectFont(*build.report.GetFontManager(), NewObjectFontSlot::Field);
  if (!font) return QMSetError(error::memoryFull);
  const int32_t content = GetContentWidth(*subreport.GetReportDefinition());
  const int32_t width = content ? content : kWidthOfEmptyReport;
  const int32_t left = std::max((section.GetWidth() - width) / 2, 0), top = topBelowObjects(section);
  return ReportExpertInfo::RunCommand(std::make_unique<InsertSubreportCommand>(
      build.document, section, Rect{left, top, left + width, top + kHeight}, subreport, font->GetKey(),
      shown));
}

ErrorCode moveBelowObjects(ExpertBuild& build, const RDSubreportObject& object, const RDSection& section) {
  if (auto e = ShowSection(build, section)) return e;
  return ReportExpertInfo::RunCommand(std::make_unique<MoveResizeGuidedCommand>(
      build.document, object,
      GuidedMoveRequest{section, {object.GetPosition().x, topBelowObjects(section, &object)}}));
}

// A subreport may take several pages. If its section were kept together, the totals that stand above it there
// would move to the next page with it.
void letBreakAcrossPages(RDSubreportObject& object) {
  RDSection& section = *object.GetSection();
  RDSectionOptions options;
  options.Assign(section.GetSectionOptions());
  options.edit().keepTogether = false;
  section.SetSectionOptions(options);
}

// The chosen subreport, if it stands in the report already; else null.
RDSubreportObject* findPlaced(const ExpertBuild& build) {
  const RDReportDocument* chosen =
      build.settings.subreport ? build.settings.subreport->GetSubreportDocument() : nullptr;
  return chosen ? FindSubreportObjectForDocument(build.report, *chosen) : nullptr;
}

}  // namespace

ErrorCode MoveSubreportOutOf(ExpertBuild& build, const RDAreaPair& group) {
  const RDSubreportObject* object = findPlaced(build);
  const RDSection* footer = findSection(build.report, {{AreaKind::Report}, false});
  if (!object || object->GetSection()->GetAreaPair() != &group || !footer) return 0;
  return moveBelowObjects(build, *object, *footer);
}

ErrorCode BuildSubreport(ExpertBuild& build) {
  if (!build.settings.subreport || !build.settings.subreport->GetSubreportDocument()) return 0;
  SubreportChoice& choice = *build.settings.subreport;
  const RDReportDocument& subreport = *choice.GetSubreportDocument();
  RDSubreportObject* object = findPlaced(build);
  // There is no area if the user has placed the subreport in one of the page's areas, which the expert does
  // not offer. Such a subreport stays there; a new one goes into the report's footer.
  const std::optional<RDAreaIdentifier> area = build.settings.subreportPlace.GetArea();
  const RDSection* section =
      object && !area ? object->GetSection()
                      : findSection(build.report, area.value_or(RDAreaIdentifier{{AreaKind::Report}, false}));
  if (!section) return QMSetError(error::notSupported);

  const bool isNew = !object;
  if (object) {
    object->SetOnDemand(choice.onDemand);
    if (object->GetSection()->GetArea() != section->GetArea())
      if (auto e = moveBelowObjects(build, *object, *section)) return e;
  } else {
    const auto shown =
        choice.onDemand ? InsertSubreportCommand::Shown::OnDemand : InsertSubreportCommand::Shown::InPlace;
    if (auto e = ShowSection(build, *section)) return e;
    if (auto e = insertNew(build, subreport, *section, shown)) return e;
  }
  object = FindSubreportObjectForDocument(build.report, subreport);
  if (!object) return QMSetError(error::notSupported);
  if (isNew) letBreakAcrossPages(*object);
  std::unique_ptr<QMCommand> links = choice.TakeLinksCommand(*object);
  return links ? ReportExpertInfo::RunCommand(std::move(links)) : ErrorCode(0);
}

}  // namespace vr
