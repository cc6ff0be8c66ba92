// Areas as libraries before version 0x500 know them: lines of fields and texts, and the pictures by
// themselves.
#include "output/export/layout/design_formats.h"
#include "output/export/layout/export_layout.h"
#include "output/export/layout/text_lines.h"
#include "platform/base/text.h"
#include "report/bands/areas.h"
#include "report/formats/border.h"
#include "report/formats/font_colour.h"
#include "report/objects/field_object.h"
#include "report/objects/object_format.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

// The heights of lines, in twips.
constexpr int32_t kPlainPitch = 240;  // in sections that are empty or have nothing but pictures
constexpr int32_t kNoPitch = 99999;   // Higher than sections are: if nothing goes into lines, there are none.

bool standsInLine(const RDReportObject& object) {
  return object.IsFieldObject() || object.IsTextObject();
}
bool isPicture(const RDReportObject& object) {
  return object.IsBlobFieldObject() || object.IsOleObject() || object.IsAnalysisObject();
}

// How a section is cut into lines of one height.
struct Pitch {
  int32_t height;
  uint32_t lines;
};
Pitch pitchOf(const RDSection& section) {
  const auto& objects = section.GetObjects();
  const int32_t height = section.GetHeight();
  if (objects.IsEmpty()) return {kPlainPitch, uint32_t(std::max(height / kPlainPitch, 1))};
  int32_t lowest = kNoPitch;
  if (std::ranges::all_of(objects, [](auto& o) { return isPicture(*o); })) lowest = kPlainPitch;
  for (auto& object : objects)
    if (standsInLine(*object) && object->GetHeight() > 0) lowest = std::min(lowest, object->GetHeight());
  // Libraries of older interfaces, which alone get lines, expect one more where there is a picture.
  const bool hasPicture = std::ranges::any_of(objects, [](auto& o) { return isPicture(*o); });
  return {lowest, uint32_t(std::max(height, 0) / lowest + hasPicture)};
}

// A formula decides for each record, whatever value stands beside it.
bool mayHold(const ExportCondition& condition) {
  return condition.value || condition.formula;
}

const RDParagraphElement* lastElement(const RDTextObject& text) {
  if (text.GetParagraphs().IsEmpty()) return nullptr;
  const auto& elements = text.GetParagraphs().Last().GetElements();
  return elements.empty() ? nullptr : elements.back().get();
}

// No run gives an empty text a colour. In white, whatever a library writes in its place does not show.
RDFontColour lookOfEmptyText(const RDTextObject& text) {
  constexpr Color kWhite{0xFFFFFF};
  const RDFontColour* look = text.GetFontColour();
  return RDFontColour(look ? look->GetFont() : nullptr, kWhite);
}

template <class T>
void sortByLeft(std::vector<const T*>& items) {
  std::ranges::stable_sort(items, {}, &T::left);
}

}  // namespace

// A report has one footer; those after it are its subreports'.
ExportAreaKind ExportLayout::blockKindOf(const RDArea& area) {
  const bool header = area.GetIdentifier().header;
  switch (area.GetIdentifier().kind) {
    case AreaKind::Page: return header ? ExportAreaKind::PageHeader : ExportAreaKind::PageFooter;
    case AreaKind::Group: return header ? ExportAreaKind::GroupHeader : ExportAreaKind::GroupFooter;
    case AreaKind::Report:
      if (header) return ExportAreaKind::ReportHeader;
      return std::exchange(hasReportFooter_, true) ? ExportAreaKind::SubreportFooter
                                                   : ExportAreaKind::ReportFooter;
    default: return ExportAreaKind::Details;
  }
}

const ExportSectionBlock* ExportLayout::describeBlock(RDArea& area) {
  auto& block = make<ExportSectionBlock>({.area = &area});
  block.kind = blockKindOf(area);
  block.group = describeGroup(area);
  block.details = describeDetails(area);
  const bool showsGrid = block.details && block.details->grid;
  // A grid stands for all sections of its area, and the first speaks for them.
  block.format = describeOptions(area, showsGrid ? &*area.GetSections().begin()->get() : nullptr);
  std::vector<const ExportLine*> lines;
  std::vector<const ExportPictureInfo*> pictures;
  if (!showsGrid && mayHold(block.format->shown) && mayHold(block.format->shownForDrillDown)) {
    int32_t top = 0;
    for (auto& section : area.GetSections()) {
      if (!mayHold(describeOptions(area, section.get())->shown)) continue;
      addLines(*section, lines);
      addPictures(*section, top, pictures);
      top += section->GetHeight();
    }
  }
  if (settings_.leftToRight) sortByLeft(pictures);
  block.lines = arena_.List(lines);
  block.pictures = arena_.List(pictures);
  return &block;
}

// Subreports have no page header and footer. Older libraries get empty ones all the same.
void ExportLayout::addEmptyPageBlocks(std::vector<const ExportSectionBlock*>& blocks) {
  for (const bool header : {true, false}) {
    auto& block = arena_.Make<ExportSectionBlock>();
    block.kind = header ? ExportAreaKind::PageHeader : ExportAreaKind::PageFooter;
    block.format = &DescribeSectionFormat(arena_, RDSectionOptions(AreaKind::Page, header, false));
    blocks.push_back(&block);
  }
}

void ExportLayout::addLines(const RDSection& section, std::vector<const ExportLine*>& lines) {
  std::vector<RDReportObject*> objects;
  std::vector<LineItem> items;
  for (auto& object : section.GetObjects())
    if (standsInLine(*object)) {
      objects.push_back(object.get());
      items.push_back({object->GetPosition().y, object->GetHeight()});
    }
  const Pitch pitch = pitchOf(section);
  for (const std::vector<size_t>& members : CutIntoLines(items, pitch.height, pitch.lines)) {
    std::vector<const ExportObjectInfo*> infos;
    for (size_t i : members) infos.push_back(describePageObject(*objects[i]));
    if (settings_.leftToRight) sortByLeft(infos);
    auto& line = arena_.Make<ExportLine>();
    line.height = pitch.height;
    line.objects = arena_.List(infos);
    lines.push_back(&line);
  }
}

void ExportLayout::addPictures(const RDSection& section, int32_t top,
                               std::vector<const ExportPictureInfo*>& pictures) {
  for (auto& object : section.GetObjects()) {
    if (!isPicture(*object)) continue;
    auto& picture = make<ExportPictureInfo>({.object = object.get()});
    picture.top = top + object->GetPosition().y;
    picture.left = object->GetPosition().x;
    picture.width = object->GetWidth();
    picture.height = object->GetHeight();
    picture.object = describeKind(
        *object, object->IsBlobFieldObject() ? ExportObjectKind::BlobField : ExportObjectKind::Ole);
    pictures.push_back(&picture);
  }
}

const ExportObjectInfo* ExportLayout::describePageObject(RDReportObject& object) {
  auto& info = make<ExportObjectInfo>({.object = &object});
  info.left = object.GetPosition().x;
  info.width = object.GetWidth();
  info.hidden = !mayHold(DescribeObjectFormat(arena_, *object.GetObjectFormat()).shown);
  info.valueFormat = DescribePageFormat(arena_, object);
  info.border = DescribeBorder(arena_, *object.GetAdornment());
  if (object.IsTextObject()) {
    const auto& text = static_cast<const RDTextObject&>(object);
    info.suppressIfDuplicated = text.GetSuppressIfDuplicated();
    info.field = describeTextAsField(text);
    const RDParagraphElement* last = lastElement(text);
    info.font = DescribeFont(arena_, last ? last->GetFontColour() : lookOfEmptyText(text));
  } else {
    const RDCommonFieldFormatInstance& common = *object.GetFieldFormat()->common;
    info.suppressIfDuplicated = common.suppressIfDuplicated;
    info.useSystemDefaults = common.useSystemDefaults;
    info.field = describeField(object.GetFieldDefinition());
    info.font = DescribeFont(arena_, *object.GetFontColour());
  }
  return &info;
}

// A text is a field without a definition, which shows the last run of the text.
const ExportFieldInfo* ExportLayout::describeTextAsField(const RDTextObject& text) {
  const RDParagraphElement* last = lastElement(text);
  if (!last) return describeShownText("", 1);
  const std::string shown = last->GetText();
  return describeShownText(shown, uint32_t(characterCount(shown)));
}

const ExportFieldInfo* ExportLayout::describeShownText(std::string_view shown, uint32_t length) {
  auto& info = arena_.Make<ExportFieldInfo>();
  info.name = info.heading = arena_.Text(shown);
  info.kind = ExportFieldKind::Special;
  info.valueType = ExportValueType::Text;
  info.length = length;
  return &info;
}

}  // namespace vr
