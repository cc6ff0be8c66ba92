// How a heading is stored. On the clipboard, after what all objects have:
//
//   place, placement, spacing, wrap width, counts of texts and lines
//   the slice of each text, and its fields
//   each line: height, place, count, its texts with their places
//   count, the looks of dimensions
#include "framework/objects/archived_class.h"
#include "framework/objects/record_form.h"
#include "olap/grid/olap_grid_definition.h"
#include "olap/grid/olap_grid_object.h"
#include "olap/grid/section_heading.h"
#include "report/bands/design_limits.h"
#include "report/definition/report_definition.h"
#include "report/definition/stored_design.h"
#include "report/fields/field_manager.h"
#include "report/objects/container_ref.h"
#include "report/objects/field_object.h"
#include "report/objects/object_records.h"

namespace vr {
namespace {

enum : uint16_t { kGridEndTag = 188, kLineTag = 328, kLineEndTag = 329, kLookTag = 333, kFieldsTag = 334 };

// Only the dimension and the size stand in record 333 itself. Format, font and border follow as
// records of their own after it is closed, and loadLook must read them in the same order.
ErrorCode saveLook(QMTSLVStream& stream, RDSectHeadDimFmtInfo& look) {
  if (auto e = stream.BeginRecord(kLookTag, kRecordVersion, 1)) return e;
  if (auto e = stream.WriteStringOrNull(&look.dimension)) return e;
  if (auto e = stream.WriteCompactSize(look.size)) return e;
  if (auto e = stream.EndRecord()) return e;
  // This clears the look itself, not a copy, which is why it is passed without const.
  if (!look.format->toolTipText.empty()) look.format.edit().toolTipText.clear();  // it is built anew
  if (auto e = look.format.SaveTSLV(stream)) return e;
  if (auto e = look.look.SaveTSLV(stream)) return e;
  return look.border.SaveTSLV(stream);
}

ErrorCode loadLook(QMTSLVStream& stream, RDSectHeadDimFmtInfo& look) {
  FieldSink sink(stream, false);
  if (auto e = enterRecord(stream, kLookTag)) return e;
  if (auto e = sink.Text(look.dimension)) return e;
  if (auto e = stream.ReadCompactSize(look.size)) return e;
  if (auto e = stream.EndReadRecord()) return e;
  if (auto e = look.format.ReadTSLV(stream)) return e;
  if (auto e = look.look.ReadTSLV(stream)) return e;
  return look.border.ReadTSLV(stream);
}

ErrorCode storeLook(QMArchive& archive, const RDSectHeadDimFmtInfo& look) {
  if (auto e = WriteClassOf(archive, look)) return e;
  if (auto e = archive.WriteString(look.dimension)) return e;
  if (auto e = archive.WriteSize(look.size)) return e;
  if (auto e = look.format.WriteArchive(archive)) return e;
  if (auto e = look.look.WriteArchive(archive)) return e;
  return look.border.WriteArchive(archive);
}

ErrorCode readLook(QMArchive& archive, RDReportDefinition& report,
                   std::unique_ptr<RDSectHeadDimFmtInfo>& look) {
  if (auto e = CreateArchived(archive, look)) return e;
  if (auto e = archive.ReadString(look->dimension)) return e;
  if (auto e = archive.ReadSize(look->size)) return e;
  if (auto e = look->format.ReadArchive(archive, report)) return e;
  if (auto e = look->look.ReadArchive(archive, report)) return e;
  return look->border.ReadArchive(archive, report);
}

}  // namespace

// A slice is not stored itself, just its position among the grid's slices. If the grid has slices
// for A, B and C, an element for B writes 1, and reading 1 copies the second slice. So grid_ must
// be set and its slices loaded, in the same order as when storing, before a heading can be read.
ErrorCode RDOlapGridSectionHeadingObject::transferSlice(FieldSink& sink, RDSectHeadElement& element) const {
  const RDOlapGridQualifyDimConditionList& slices = grid_->GetDefinition().GetSlices();
  size_t index = 0;
  if (sink.IsStoring()) {
    while (index < slices.size() && slices[index]->GetDimensionField() != element.slice->GetDimensionField())
      ++index;
    if (index == slices.size()) return QMSetError(error::notSupported);
  }
  if (auto e = TransferValue(sink, index, As::Word)) return e;
  if (sink.IsStoring()) return 0;
  // The index comes from the stream and is checked before it is used; a grid with three slices
  // accepts 0 to 2.
  if (index >= slices.size()) return QMSetError(error::unsupportedVersion);
  element.slice = RDOlapGridQualifyDimCondition::CreateCopy(*slices[index]);
  return 0;
}

// ---- Records

// The last three came later, one after the other.
ErrorCode RDOlapGridSectionHeadingObject::transferFields(FieldSink& sink) {
  auto count = int64_t(elements_.size());
  // For storing, these are the numbers to write. For reading, a new heading's lists are still
  // empty, so the number of looks stays 0 when an older record ends before it, and LoadParts then
  // reads none.
  announced_ = {int64_t(lines_.size()), int64_t(looks_.size()), true};
  if (auto e = TransferValue(sink, placement_, As::Compact)) return e;
  if (auto e = TransferValue(sink, spacing_, As::Long)) return e;
  if (auto e = sink.Count(As::Word, count)) return e;
  if (auto e = sink.Count(As::Word, announced_.lines)) return e;
  for (int64_t i = 0; i < count; ++i) {
    if (!sink.IsStoring()) elements_.emplace_back();
    if (auto e = transferSlice(sink, elements_[size_t(i)])) return e;
  }
  // One function serves both directions: storing writes all fields, while reading takes a later
  // field only if the record has bytes left for it.
  const auto isThere = [&] {
    return sink.IsStoring() || sink.BytesLeft() > 0;
  };
  // The default for records that end before the wrap width: lines then break at the heading's own
  // width.
  if (!sink.IsStoring()) wrapWidth_ = GetWidth();
  if (isThere())
    if (auto e = sink.Count(As::Word, announced_.looks)) return e;
  if (isThere())
    if (auto e = TransferValue(sink, wrapWidth_, As::Long)) return e;
  // A record that ends here has no records 334 after it. If a value is there, reading replaces the
  // flag with it, so a stored 0 also means that none follow.
  announced_.fields = isThere();
  return announced_.fields ? TransferValue(sink, announced_.fields, As::Word) : 0;
}

ErrorCode RDOlapGridSectionHeadingObject::SaveFields(QMTSLVStream& stream) {
  FieldSink sink(stream, true);
  if (auto e = RDReportObject::SaveFields(stream)) return e;
  return transferFields(sink);
}

ErrorCode RDOlapGridSectionHeadingObject::LoadFromStream(QMTSLVStream& stream) {
  FieldSink sink(stream, false);
  if (auto e = RDReportObject::LoadFromStream(stream)) return e;
  if (auto e = transferFields(sink)) return e;
  // The values read go through setPlacement, since a stored number may name no placement or a
  // negative spacing. Such a placement becomes None, and a spacing of -50 becomes 0.
  setPlacement(placement_, spacing_);
  wrapWidth_ = limitedLength(wrapWidth_);
  return 0;
}

ErrorCode RDOlapGridSectionHeadingObject::saveLine(QMTSLVStream& stream, const RDSectHeadLine& line) {
  if (auto e = stream.BeginRecord(kLineTag, kRecordVersion, 1)) return e;
  if (auto e = stream.WriteLong(line.size.cy)) return e;
  if (auto e = stream.WriteCompactPoint(line.place)) return e;
  if (auto e = stream.WriteWord(uint16_t(line.count))) return e;
  if (auto e = stream.EndRecord()) return e;
  // The texts follow the closed record, and their number in it tells loadLine how many to expect
  // before the end mark.
  for (size_t i = 0; i < line.count; ++i)
    if (auto e = elements_[line.first + i].text->SaveTSLV(stream)) return e;
  return writeEndMark(stream, kLineEndTag);
}

ErrorCode RDOlapGridSectionHeadingObject::SaveParts(QMTSLVStream& stream) {
  if (auto e = RDReportObject::SaveParts(stream)) return e;
  // Lines, looks and fields carry no totals here. LoadParts relies on the counts that
  // transferFields wrote, so the order and the numbers of both must agree.
  for (const RDSectHeadLine& line : lines_)
    if (auto e = saveLine(stream, line)) return e;
  for (auto& look : looks_)
    if (auto e = saveLook(stream, *look)) return e;
  for (auto& element : elements_) {
    FieldSink sink(stream, true);
    auto count = int64_t(element.fields.size());
    // An element without fields gets a record too, with count 0, because LoadParts enters one
    // record for each element.
    if (auto e = stream.BeginRecord(kFieldsTag, kRecordVersion, 4)) return e;
    if (auto e = sink.Count(As::Word, count)) return e;
    for (const FieldReference& field : element.fields)
      if (auto e = field.Save(stream)) return e;
    if (auto e = stream.EndRecord()) return e;
  }
  return 0;
}

// Lines are laid out anew. An older heading holds fields in place of texts.
ErrorCode RDOlapGridSectionHeadingObject::loadLine(QMTSLVStream& stream, RDSection* section,
                                                   std::vector<std::unique_ptr<RDReportObject>>& texts) {
  // Height and place are read just to get past them. The texts of all lines go into one list,
  // where their order is all that ties them to their elements.
  int32_t height = 0;
  Point place;
  uint16_t count = 0;
  if (auto e = enterRecord(stream, kLineTag)) return e;
  if (auto e = stream.ReadLong(height)) return e;
  if (auto e = stream.ReadCompactPoint(place)) return e;
  if (auto e = stream.ReadWord(count)) return e;
  if (auto e = stream.EndReadRecord()) return e;
  for (; count > 0; --count) {
    uint16_t tag, version;
    uint32_t length;
    if (auto e = stream.ReadRecordHeader(tag, version, length)) return e;
    std::unique_ptr<RDReportObject> object;
    // The tag chooses the class. A text must become an RDSectHeadText, as takeTexts casts every
    // text object to that.
    if (tag == kTextObjectKind.recordTag) object = std::make_unique<RDSectHeadText>();
    if (tag == kFieldObjectKind.recordTag) object = std::make_unique<RDFieldObject>();
    if (!object) return QMSetError(error::notSupported);
    if (auto e = object->LoadRecords(stream, section)) return e;
    if (auto e = checkStoredObject(*object)) return e;
    texts.push_back(std::move(object));
  }
  return readEndMark(stream, kLineEndTag);
}

// The i-th object belongs to the i-th element. Afterwards each element has a text, which the rest
// of the class relies on without checking for null. Objects beyond the last element are released
// with the list.
void RDOlapGridSectionHeadingObject::takeTexts(std::vector<std::unique_ptr<RDReportObject>> texts) {
  for (size_t i = 0; i < elements_.size(); ++i) {
    RDSectHeadElement& element = elements_[i];
    if (i < texts.size() && texts[i]->IsTextObject()) {
      element.text.reset(static_cast<RDSectHeadText*>(texts[i].release()));
      element.text->dimension = element.slice->GetDimensionName();
      element.text->SetContainerRef(std::make_unique<RDGridSectionHeadingContainerRef>(
          this, element.text->GetContainerRef()->GetOffset()));
      continue;
    }
    std::string name;
    static_cast<void>(nameMember(element, name));  // It says enough also when the cube cannot be opened.
    makeText(element, name);
    if (i >= texts.size()) continue;
    // An older field object gives its format, border, font and size to the new text. It is moved
    // to converted_, not deleted, and lives there until ClearHeadingObjects.
    const RDReportObject& old = *converted_.emplace_back(std::move(texts[i]));
    static_cast<void>(element.text->SetObjectFormat(*old.GetObjectFormat()));
    static_cast<void>(element.text->SetAdornment(*old.GetAdornment()));
    element.text->SetFirstFontColour(*old.GetFontColour());
    // Width and height are set one by one, because RDSectHeadText::SetSize would have the grid lay
    // out its heading during loading.
    element.text->SetWidth(old.GetWidth());
    element.text->SetHeight(old.GetHeight());
  }
}

ErrorCode RDOlapGridSectionHeadingObject::LoadParts(QMTSLVStream& stream, RDSection* section) {
  std::vector<std::unique_ptr<RDReportObject>> texts;
  if (auto e = RDReportObject::LoadParts(stream, section)) return e;
  for (int64_t i = 0; i < announced_.lines; ++i)
    if (auto e = loadLine(stream, section, texts)) return e;
  for (int64_t i = 0; i < announced_.looks; ++i) {
    auto look = std::make_unique<RDSectHeadDimFmtInfo>();
    if (auto e = loadLook(stream, *look)) return e;
    looks_.push_back(std::move(look));
  }
  linkTo(*grid_);
  // The looks must be read by now, because makeText uses them for texts that are missing. The loop
  // below in turn needs the texts, since it may replace what they show.
  takeTexts(std::move(texts));
  for (auto& element : elements_) {
    // An older heading has no stored fields, so they are gathered again. A slice that is not
    // driven by fields also gets its member's name as text; if the name cannot be found, the text
    // stays as it is.
    if (!announced_.fields) {
      std::string name;
      static_cast<void>(gatherFields(element));
      if (!element.slice->IsFieldDriven() && !nameMember(element, name))
        static_cast<void>(element.text->SetText(name));
      continue;
    }
    FieldSink sink(stream, false);
    if (auto e = enterRecord(stream, kFieldsTag)) return e;
    if (auto e = TransferList(sink, element.fields, As::Word,
                              [&](FieldReference& field) { return field.Load(stream); }))
      return e;
    if (auto e = stream.EndReadRecord()) return e;
  }
  return 0;
}

ErrorCode RDOlapGridSectionHeadingObject::LoadFromRecord(QMTSLVStream& stream, RDOlapGridObject& grid) {
  uint16_t version = kRecordVersion;
  uint32_t length;
  // Set before anything is read: transferSlice looks up slices in it, and LoadParts links to it.
  grid_ = &grid;
  // The search ends at the grid's end tag, so a grid without a heading does not pick up that of a
  // later one.
  if (auto e = stream.FindRecord(kind().recordTag, version, kGridEndTag, length)) return e;
  return guarded([&] { return LoadRecords(stream, grid.GetSection()); });
}

// ---- The clipboard

ErrorCode RDOlapGridSectionHeadingObject::StoreToArchive(QMArchive& archive) {
  FieldSink sink(archive);
  auto count = int64_t(elements_.size()), lines = int64_t(lines_.size());
  if (auto e = RDReportObject::StoreToArchive(archive)) return e;
  if (auto e = archive.WritePoint(GetContainerRef()->GetOffset())) return e;
  if (auto e = TransferValue(sink, placement_, As::Word)) return e;
  if (auto e = TransferValue(sink, spacing_, As::Long)) return e;
  if (auto e = TransferValue(sink, wrapWidth_, As::Long)) return e;
  if (auto e = sink.Count(As::Word, count)) return e;
  if (auto e = sink.Count(As::Word, lines)) return e;
  for (auto& element : elements_) {
    auto fields = int64_t(element.fields.size());
    if (auto e = transferSlice(sink, element)) return e;
    if (auto e = sink.Count(As::Word, fields)) return e;
    for (const FieldReference& field : element.fields) {
      // What goes out is the field's description, so an empty reference has nothing to write and
      // storing stops with an error.
      if (!field) return QMSetError(error::notSupported);
      if (auto e = field->WriteEmbeddedDescription(archive)) return e;
    }
  }
  for (const RDSectHeadLine& line : lines_) {
    if (auto e = archive.WriteLong(line.size.cy)) return e;
    if (auto e = archive.WritePoint(line.place)) return e;
    if (auto e = archive.WriteWord(uint16_t(line.count))) return e;
    for (size_t i = 0; i < line.count; ++i) {
      RDSectHeadText& text = *elements_[line.first + i].text;
      if (auto e = archive.WritePoint(text.GetContainerRef()->GetOffset())) return e;
      if (auto e = text.StoreToArchive(archive)) return e;
    }
  }
  return TransferList(sink, looks_, As::Word, [&](auto& look) { return storeLook(archive, *look); });
}

ErrorCode RDOlapGridSectionHeadingObject::LoadFromArchive(QMArchive& archive, RDOlapGridObject& grid) {
  RDReportDefinition* report = grid.GetReportDefinition();
  if (!report) return QMSetError(error::notSupported);
  FieldSink sink(archive);
  Point place;
  int64_t count = 0, lines = 0;
  std::vector<std::unique_ptr<RDReportObject>> texts;
  if (auto e = RDReportObject::LoadFromArchive(archive, nullptr, grid.GetSection())) return e;
  // Must come before the first transferSlice, which finds the slices through grid_.
  linkTo(grid);
  if (auto e = archive.ReadPoint(place)) return e;
  SetPosition(place);
  if (auto e = TransferValue(sink, placement_, As::Word)) return e;
  if (auto e = TransferValue(sink, spacing_, As::Long)) return e;
  if (auto e = TransferValue(sink, wrapWidth_, As::Long)) return e;
  if (auto e = sink.Count(As::Word, count)) return e;
  if (auto e = sink.Count(As::Word, lines)) return e;
  setPlacement(placement_, spacing_);
  wrapWidth_ = limitedLength(wrapWidth_);
  for (; count > 0; --count) {
    RDSectHeadElement& element = elements_.emplace_back();
    if (auto e = transferSlice(sink, element)) return e;
    if (auto e = TransferList(sink, element.fields, As::Word, [&](FieldReference& field) -> ErrorCode {
          RDFieldDefinition* read = nullptr;
          // The description is turned into a field of this report, which may not be the one it was
          // copied from.
          if (auto e = report->GetFieldManager().ReadEmbeddedField(archive, read)) return e;
          field.Set(read);
          return 0;
        }))
      return e;
  }
  for (; lines > 0; --lines) {
    int32_t height = 0;
    uint16_t textCount = 0;
    if (auto e = archive.ReadLong(height)) return e;
    // From here on place only takes up values to get past them. The positions of lines and texts
    // come from the next LayoutLines and PlaceLines.
    if (auto e = archive.ReadPoint(place)) return e;
    if (auto e = archive.ReadWord(textCount)) return e;
    for (; textCount > 0; --textCount) {
      const ArchivedClass* row = nullptr;
      auto text = std::make_unique<RDSectHeadText>();
      if (auto e = archive.ReadPoint(place)) return e;
      if (auto e = archive.ReadClass(row)) return e;
      // The heading's texts are archived under the class of plain text objects, so that is the one
      // to expect here; another class ends the loading.
      if (*row->type != typeid(RDTextObject)) return QMSetError(error::notSupported);
      if (auto e = text->LoadFromArchive(archive, nullptr, grid.GetSection())) return e;
      if (auto e = checkStoredObject(*text)) return e;
      texts.push_back(std::move(text));
    }
  }
  // Looks stand last in the archive but are needed by takeTexts, which may have to make missing
  // texts.
  if (auto e =
          TransferList(sink, looks_, As::Word, [&](auto& look) { return readLook(archive, *report, look); }))
    return e;
  takeTexts(std::move(texts));
  // GetName gives each text a name. Without one, the first who selects it would change the report.
  for (auto& element : elements_) element.text->GetName();
  return 0;
}

ErrorCode RDOlapGridSectionHeadingObject::WriteBounds(QMTSLVStream& stream) {
  return writeBoundsRecord(stream, [&]() -> ErrorCode {
    if (auto e = stream.WriteByte(0)) return e;  // All objects have this byte; page_tables.cpp skips it.
    return stream.WriteStringInCharset(GetName());
  });
}

}  // namespace vr
