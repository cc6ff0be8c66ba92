// The steps that put the expert's texts and pictures into areas, and the logo into the page's header.
#include "designer/experts/build/build_steps.h"
#include "framework/picture/global_dib.h"
#include "report/bands/areas.h"
#include "report/bands/layout_edits.h"
#include "report/commands/objects/insert_commands.h"
#include "report/commands/objects/insert_text.h"
#include "report/commands/objects/move_resize.h"
#include "report/commands/sections/section_order.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

struct AreaContent {
  const RDArea& area;
  ExpertSectionContent& content;
};

std::vector<AreaContent> findContents(ExpertBuild& build) {
  ReportExpertInfo& settings = build.settings;
  std::vector<AreaContent> all;
  all.push_back({build.report.GetReportAreaPair()->GetHeaderArea(), settings.reportHeaderContent});
  if (const RDAreaPair* page = build.report.GetPageAreaPair())
    all.push_back({page->GetHeaderArea(), settings.pageHeaderContent});
  for (uint16_t i = 0; i < build.groupsWithAreas; ++i)
    all.push_back({build.report.GetGroupAreaPair(i)->GetHeaderArea(), settings.groups[i]->content});
  all.push_back({build.report.GetDetailArea()->GetHeaderArea(), settings.detailContent});
  return all;
}

ErrorCode showText(ExpertBuild& build, const RDTextObject& text, RDTextObject& object) {
  if (auto e = CopyText(text, object)) return e;
  const Point at = object.GetPosition();
  const int32_t height = object.MeasureText();
  return ReportExpertInfo::RunCommand(std::make_unique<MoveResizeCommand>(
      build.document, object,
      MoveResizeRequest{.rect = {at.x, at.y, at.x + object.GetWidth(), at.y + height}}));
}

// The room that it had below the section's other objects goes with it, or each record would keep a gap. A
// section that is left empty keeps its height.
ErrorCode removeText(ExpertBuild& build, RDReportObject& text) {
  RDSection& section = *text.GetSection();
  const int32_t others = LowestObjectBottom(section, &text), room = text.GetContentRect().bottom - others;
  if (auto e = RemoveObject(build.report, text)) return e;
  if (others > 0 && room > 0) SetSectionHeight(build.report, section, section.GetHeight() - room);
  return 0;
}

ErrorCode buildAreaText(ExpertBuild& build, const AreaContent& at) {
  ExpertSectionContent& content = at.content;
  if (!content.text || at.area.GetSections().IsEmpty()) return 0;
  if (!content.HasText())
    return content.object ? removeText(build, *std::exchange(content.object, nullptr)) : ErrorCode(0);
  if (content.object && HaveSameText(*content.text, static_cast<const RDTextObject&>(*content.object)))
    return 0;  // It stays as high as the user has made it.
  if (!content.object) {
    const RDSection& section = *at.area.GetSections()[0];
    if (auto e = ShowSection(build, section)) return e;
    const int32_t height = std::max(content.text->GetHeight(), 1);
    const Rect place = FindFreePlace(section, {0, 0, section.GetWidth(), height});
    if (auto e = InsertObject(build, InsertTextObjectCommand(build.document, section, place), content.object))
      return e;
    content.object->SetCanGrow(true);  // The text's fields may have longer values than their names.
  }
  return showText(build, *content.text, static_cast<RDTextObject&>(*content.object));
}

// ---- Pictures

// Whether an earlier run has placed this very picture, which stays then.
bool isPlaced(const ExpertBuild& build, const Block& picture) {
  return build.settings.snapshot && std::ranges::count(build.settings.snapshot->pictures, picture) > 0;
}

Size sizeOf(const Block& picture) {
  GlobalDib dib;
  dib.Attach(picture);
  return dib.GetSize();
}

ErrorCode insertPicture(ExpertBuild& build, const Block& picture, const RDSection& section,
                        const Rect& rect) {
  if (auto e = ShowSection(build, section)) return e;
  OwnedOleItem item(new RDOleItem(build.document));
  if (!item->CreateStaticFromDib(std::string(bytesOf(picture)))) return QMSetError(error::memoryFull);
  return ReportExpertInfo::RunCommand(
      std::make_unique<InsertObjectFromDataCommand>(build.document, std::move(item), section, rect));
}

// The picture of a form lies behind the rest of its area: its section is the first, and underlays the others.
ErrorCode buildAreaPicture(ExpertBuild& build, const AreaContent& at) {
  const Block& picture = at.content.picture;
  if (!picture || isPlaced(build, picture)) return 0;
  const bool underlays = build.IsFor({ExpertKind::Form});
  if (underlays && at.area.GetSections().GetSize() < 2)
    if (auto e =
            ReportExpertInfo::RunCommand(std::make_unique<InsertSectionCommand>(build.document, at.area, 0)))
      return e;
  if (at.area.GetSections().IsEmpty()) return QMSetError(error::notSupported);
  RDSection& section = *at.area.GetSections()[0];
  const Size size = sizeOf(picture);
  if (auto e = insertPicture(build, picture, section, {0, 0, size.cx, size.cy})) return e;
  if (!underlays) return 0;
  RDSectionOptions options;
  options.Assign(section.GetSectionOptions());
  options.edit().underlaySection = true;
  section.SetSectionOptions(options);
  return 0;
}

ErrorCode forEachArea(ExpertBuild& build, ErrorCode (*buildContent)(ExpertBuild&, const AreaContent&)) {
  ErrorCode failure = 0;
  for (const AreaContent& at : findContents(build)) {
    const ErrorCode e = buildContent(build, at);
    if (!failure) failure = e;
  }
  return failure;
}

}  // namespace

ErrorCode BuildAreaTexts(ExpertBuild& build) {
  return forEachArea(build, buildAreaText);
}

ErrorCode BuildAreaPictures(ExpertBuild& build) {
  return forEachArea(build, buildAreaPicture);
}

namespace {

// Headings that a high logo would cover move down, with all that stands below them. What begins at the top of
// the section stays.
void clearRoomFor(RDSection& section, const Rect& logo) {
  int32_t top = logo.bottom;
  for (auto& object : section.GetObjects())
    if (const Rect rect = object->GetContentRect();
        !object->IsDrawingObject() && rect.right > logo.left && rect.top > logo.top)
      top = std::min(top, rect.top);
  if (top == logo.bottom) return;
  const int32_t down = logo.bottom + ExpertBuild::kGap / 2 - top;
  section.MoveObjectsBelow(top - 1, down, /*byBaseline=*/false, /*connectedOnly=*/false);
  section.MoveGuidelinesBelow(top - 1, down);
}

}  // namespace

ErrorCode InsertLetterheadPicture(ExpertBuild& build) {
  const Block& picture = build.settings.logoPicture;
  if (!picture || isPlaced(build, picture)) return 0;
  const RDAreaPair* pair = build.report.GetPageAreaPair();
  if (!pair) pair = build.report.GetReportAreaPair();
  const auto& sections = pair->GetHeaderArea().GetSections();
  if (sections.IsEmpty()) return QMSetError(error::notSupported);
  RDSection& section = *sections[sections.GetSize() - 1];
  const Size size = sizeOf(picture);
  const int32_t left = std::max(section.GetWidth() - size.cx, 0);
  const Rect rect{left, 0, left + size.cx, size.cy};
  clearRoomFor(section, rect);
  return insertPicture(build, picture, section, rect);
}

}  // namespace vr
