// How paragraphs are stored.
//
//   records    192 { left, right and first-line indent, alignment, tabs, elements, [spacing type, spacing] }
//              202 { position, alignment } each tab   each element   193
//     text     194 { text, [character spacing] }   font and colour   195
//     field    196 { field, width, [character spacing] }   font and colour   field format   197
//   archive    elements (count; class and form of each), first-line, left and right indent, alignment,
//              spacing type, spacing, tabs (count; position and alignment of each)
//     text     font and colour, text, character spacing
//     field    font and colour, field format, the field's description, width, character spacing
//   older      1280, owner, elements, left, right and first-line indent, tabs, alignment
//     element  1280, paragraph, font and colour, 1280, then: text | field, field format, [width]
//     tab      1280, paragraph, position, alignment
#include "framework/draw/font_manager.h"
#include "framework/files/memory_file.h"
#include "framework/objects/archived_class.h"
#include "platform/base/text.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/field_definition.h"
#include "report/fields/field_manager.h"
#include "report/objects/object_records.h"
#include "report/text/line_runs.h"
#include "report/text/text_object.h"

namespace vr {
namespace {

constexpr uint16_t kParagraphTag = 192, kParagraphEndTag = 193, kTabStopTag = 202;
constexpr uint16_t kFieldWidthStream = 1282;  // beside the archive, which has no place for these widths
constexpr int64_t kWholePercent = 100;

// The counts travel in the same record as the format, so they are added to it here and cut off
// again when the head is assigned to a ParagraphFormat.
struct ParagraphHead : ParagraphFormat {
  uint16_t tabs = 0, elements = 0;
};
constexpr Step<ParagraphHead> kHeadSteps[] = {
    field<&ParagraphHead::leftIndent>(As::Long),
    field<&ParagraphHead::rightIndent>(As::Long),
    field<&ParagraphHead::firstLineIndent>(As::Long),
    field<&ParagraphHead::alignment>(As::Compact),
    field<&ParagraphHead::tabs>(As::Word),
    field<&ParagraphHead::elements>(As::Word),
    field<&ParagraphHead::lineSpacingType>(As::Compact, {.group = 1}),
    field<&ParagraphHead::lineSpacing>(As::Long, {.group = 2}),
};
constexpr RecordForm<ParagraphHead> kHeadForm{kParagraphTag, kRecordVersion, 1, kHeadSteps};

constexpr Step<RDTabStop> kTabStopSteps[] = {field<&RDTabStop::position>(As::Long),
                                             field<&RDTabStop::alignment>(As::Compact)};
constexpr RecordForm<RDTabStop> kTabStopForm{kTabStopTag, kRecordVersion, 1, kTabStopSteps};

// The same fields as in kTabStopSteps, but the alignment is stored as a Word here, so the two
// tables cannot be merged.
constexpr Step<RDTabStop> kArchivedTabStopSteps[] = {field<&RDTabStop::position>(As::Long),
                                                     field<&RDTabStop::alignment>(As::Word)};
ErrorCode transferArchivedTabStop(QMArchive& archive, RDTabStop& stop) {
  FieldSink sink(archive);
  return TransferFields<RDTabStop>(sink, stop, kArchivedTabStopSteps);
}

// The first-line indent leads here, while it comes third in kHeadSteps. The order of the steps is
// the stored order and must stay as it is.
constexpr Step<ParagraphFormat> kArchivedFormatSteps[] = {
    field<&ParagraphFormat::firstLineIndent>(As::Long), field<&ParagraphFormat::leftIndent>(As::Long),
    field<&ParagraphFormat::rightIndent>(As::Long),     field<&ParagraphFormat::alignment>(As::Word),
    field<&ParagraphFormat::lineSpacingType>(As::Word), field<&ParagraphFormat::lineSpacing>(As::Long),
};

// Serves both directions. For loading, the format must come without tabs: each one read is
// appended and then filled by its index, so tabs already there would be written over instead.
ErrorCode transferArchivedFormat(QMArchive& archive, ParagraphFormat& format) {
  FieldSink sink(archive);
  if (auto e = TransferFields<ParagraphFormat>(sink, format, kArchivedFormatSteps)) return e;
  // When storing, this is the count that is written; when loading, it is replaced by the one read.
  // The cast loses nothing when storing, as StoreToArchive calls CheckCounts first.
  auto count = uint16_t(format.tabStops.size());
  if (auto e = TransferValue(sink, count, As::Word)) return e;
  for (size_t i = 0; i < count; ++i) {
    if (archive.IsLoading()) format.tabStops.emplace_back();
    if (auto e = transferArchivedTabStop(archive, format.tabStops[i])) return e;
  }
  // Tabs at the same position keep their stored order.
  if (archive.IsLoading()) std::ranges::stable_sort(format.tabStops, {}, &RDTabStop::position);
  return 0;
}

// The reference has to be read to get past it, but nobody needs it: the paragraph adds its
// elements and tabs itself.
ErrorCode skipArchivedParagraph(QMArchive& archive) {  // the one that is being read
  RDParagraph* paragraph = nullptr;
  if (auto e = beginOlderForm(archive)) return e;
  return archive.ReadObjectReference(paragraph);
}

// The older form stores each tab as an object of its own, while RDTabStop is a plain value. This
// wrapper lives just while a paragraph is read, which then copies the stop out.
struct ArchivedTabStop : QMObject {
  RDTabStop stop;
  ErrorCode SerializeEx(QMArchive& archive) override {
    if (auto e = skipArchivedParagraph(archive)) return e;
    return transferArchivedTabStop(archive, stop);
  }
};

// These are the class names as archives hold them, whatever the type is called here: "RDTabStop"
// makes an ArchivedTabStop. Changing a string would cut the tie to stored reports.
constexpr ArchivedClass kArchivedClasses[] = {
    archived<RDParagraph>("RDParagraph"),
    archived<RDTextElement>("RDTextElement"),
    archived<RDFieldElement>("RDFieldElement"),
    archived<ArchivedTabStop>("RDTabStop"),
};

// ---- Reports of version 7 measured fonts otherwise; the user may have them scaled to keep their layout.

enum class Scaling { FromOlder, ToOlder };

// Answers the font itself when there is no report, when the report does not ask for the older
// layout, or when the font manager has no scaled one to give. The test for a positive percentage
// also keeps the division below from dividing by zero.
LogicalFont* scaledFont(LogicalFont* font, const RDReportDefinition* report, Scaling direction) {
  if (!font || !report || !report->settings.olderTextLayout || report->settings.fontSizePercent <= 0)
    return font;
  const int64_t percent = report->settings.fontSizePercent;
  FontKey key = font->GetKey();
  // Written sizes are rounded up, or a text would come back smaller each time.
  key.size = toTwips(direction == Scaling::FromOlder ? key.size * percent / kWholePercent
                                                     : (key.size * kWholePercent + percent - 1) / percent);
  LogicalFont* scaled = report->GetFontManager() ? report->GetFontManager()->GetFont(key) : nullptr;
  return scaled ? scaled : font;
}

uint8_t charSetOf(const RDFontColour& look) {
  return look.GetFont() ? look.GetFont()->GetCharSet() : 0;
}

// The archive has read the bytes as code page 1252, but they are in that of the font. A text that was stored
// as Unicode stays as it is: it does not come back whole from code page 1252.
std::string inCharSet(std::string text, uint8_t charSet) {
  // If the font's code page is 1251, a byte 0xE0 that was read as "à" turns back into 0xE0 and
  // then into the Cyrillic "а". The comparison is the test for Unicode: a text with characters
  // outside code page 1252 differs after the round trip.
  const std::string bytes = toCodePage(text);
  return fromCodePage(bytes) == text ? fromCodePage(bytes, codePageOf(charSet)) : text;
}

// For values added at the end of a record. A record that stops before them leaves the value as it
// was, so a new element keeps its character spacing of 0.
ErrorCode readLaterLong(QMTSLVStream& stream, int32_t& value) {
  return stream.BytesLeftInRecord() ? stream.ReadLong(value) : 0;
}

// Reads the header to learn which class to make, so LoadTSLV of the element starts behind it. An
// unknown tag is an error and not skipped, since the records that belong to the element could not
// be told from the next one.
ErrorCode loadElement(QMTSLVStream& stream, Ref<RDParagraphElement>& element) {
  uint16_t tag, version;
  uint32_t length;
  if (auto e = stream.ReadRecordHeader(tag, version, length)) return e;
  if (tag == RDTextElement::kTag)
    element = makeRef<RDTextElement>();
  else if (tag == RDFieldElement::kTag)
    element = makeRef<RDFieldElement>();
  else
    return QMSetError(error::notSupported);
  // A newer version is refused before anything of the record's content is read.
  return version > kRecordVersion ? QMSetError(error::unsupportedVersion) : element->LoadTSLV(stream);
}

// The unique_ptr gives up the element as the Ref takes it, so that it has one owner.
Ref<RDParagraphElement> shared(std::unique_ptr<RDParagraphElement> element) {
  return Ref<RDParagraphElement>::adopt(element.release());
}

}  // namespace

void registerTextClasses() {
  registerArchivedClasses(kArchivedClasses);
}

// ---- Paragraphs

ErrorCode RDParagraph::CheckCounts() const {
  // Both counts are stored in 16 bits: 65535 passes, while 65536 would be written as 0. The
  // callers check before they write anything of the paragraph.
  return std::max(elements_.size(), format_.tabStops.size()) > UINT16_MAX ? QMSetError(error::notSupported)
                                                                          : 0;
}

ErrorCode RDParagraph::SaveTSLV(QMTSLVStream& stream) {
  if (auto e = CheckCounts()) return e;
  FieldSink sink(stream, true);
  // Transfer works in both directions and wants an object it may change, so a copy of the format
  // is written. The tabs below come from that copy too.
  ParagraphHead head{format_, uint16_t(format_.tabStops.size()), uint16_t(elements_.size())};
  if (auto e = Transfer(sink, head, kHeadForm)) return e;
  for (RDTabStop& stop : head.tabStops)
    if (auto e = Transfer(sink, stop, kTabStopForm)) return e;
  for (const Ref<RDParagraphElement>& element : elements_)
    if (auto e = element->SaveTSLV(stream)) return e;
  return writeEndMark(stream, kParagraphEndTag);
}

ErrorCode RDParagraph::LoadTSLV(QMTSLVStream& stream, RDReportObject* owner) {
  SetOwner(owner);
  FieldSink sink(stream, false);
  ParagraphHead head;
  if (auto e = Transfer(sink, head, kHeadForm)) return e;
  for (uint16_t i = 0; i < head.tabs; ++i) {
    RDTabStop stop;
    if (auto e = Transfer(sink, stop, kTabStopForm)) return e;
    head.AddTabStop(stop);
  }
  // The format is set once all tabs are read; the two counts are left behind in the head.
  EditFormat() = head;
  for (uint16_t i = 0; i < head.elements; ++i) {
    Ref<RDParagraphElement> element;
    if (auto e = loadElement(stream, element)) return e;
    AddElement(std::move(element));
  }
  return readEndMark(stream, kParagraphEndTag);
}

// The paragraph is handed over when it is complete. After a failure the result is null, and what
// was read so far is deleted here.
ErrorCode RDParagraph::CreateFromStream(QMTSLVStream& stream, RDReportObject* owner,
                                        std::unique_ptr<RDParagraph>& result) {
  result = nullptr;
  auto paragraph = std::make_unique<RDParagraph>();
  if (auto e = paragraph->LoadTSLV(stream, owner)) return e;
  result = std::move(paragraph);
  return 0;
}

// The text object takes the paragraph over when all are read.
ErrorCode RDParagraph::SerializeEx(QMArchive& archive) {
  RDReportObject* owner = nullptr;
  QMOwnerArray<RDParagraphElement> elements;
  QMOwnerArray<ArchivedTabStop> tabs;
  ParagraphFormat format;
  if (auto e = beginOlderForm(archive)) return e;
  if (auto e = archive.ReadObjectReference(owner)) return e;
  if (auto e = SerializeObjects(archive, elements)) return e;
  // This order differs from that of the newer archive, which starts with the first-line indent.
  for (int32_t* indent : {&format.leftIndent, &format.rightIndent, &format.firstLineIndent})
    if (auto e = archive.ReadLong(*indent)) return e;
  if (auto e = SerializeObjects(archive, tabs)) return e;
  if (auto e = archive.ReadWordAsInt(format.alignment)) return e;

  for (auto& tab : tabs)
    if (tab) format.AddTabStop(tab->stop);
  EditFormat() = std::move(format);
  // The array owns its elements and would delete them at the end of this method. Putting null in
  // its place takes each one out first. Empty places are passed over, as with the tabs.
  for (int32_t i = 0; i < elements.GetSize(); ++i)
    if (elements[i]) AddElement(shared(elements.SetAt(At{i}, nullptr)));
  return 0;
}

ErrorCode RDParagraph::StoreToArchive(QMArchive& archive) const {
  if (auto e = CheckCounts()) return e;
  if (auto e = archive.WriteWord(uint16_t(elements_.size()))) return e;
  for (const Ref<RDParagraphElement>& element : elements_) {
    // The class goes before the element's own data, because LoadFromArchive has to make the object
    // before it can ask it to read.
    if (auto e = WriteClassOf(archive, *element)) return e;
    if (auto e = element->StoreToArchive(archive)) return e;
  }
  ParagraphFormat format = format_;
  return transferArchivedFormat(archive, format);
}

ErrorCode RDParagraph::LoadFromArchive(QMArchive& archive, RDSection& target) {
  uint16_t count = 0;
  // RDTextElement::LoadFromArchive dereferences the definition without asking, so it is checked
  // here for all elements.
  if (!target.GetReportDefinition()) return QMSetError(error::notSupported);
  if (auto e = archive.ReadWord(count)) return e;
  for (; count; --count) {
    std::unique_ptr<RDParagraphElement> made;
    if (auto e = CreateArchived(archive, made)) return e;
    Ref<RDParagraphElement> element = shared(std::move(made));
    if (auto e = element->LoadFromArchive(archive, target)) return e;
    AddElement(std::move(element));
  }
  // The format is emptied first, since transferArchivedFormat needs one without tabs to load into.
  return transferArchivedFormat(archive, EditFormat() = {});
}

// ---- What elements have in common

ErrorCode RDParagraphElement::saveLook(QMTSLVStream& stream) {
  if (stream.SaveFormat != OlderFormat) return look_.SaveTSLV(stream);
  // The scaled font is in the look just while it is written. The reference keeps the element's own
  // font alive meanwhile, and guarded turns an exception into an error code so that the font is
  // put back in any case. look_ is changed directly: SetFont of the element would drop measures
  // that are still right.
  const FontRef own = look_.GetFont();
  look_.SetFont(scaledFont(own, definitionOf(stream), Scaling::ToOlder));
  const ErrorCode failure = guarded([&] { return look_.SaveTSLV(stream); });
  look_.SetFont(own);
  return failure;
}

ErrorCode RDParagraphElement::loadLook(QMTSLVStream& stream) {
  if (auto e = look_.ReadTSLV(stream)) return e;
  const RDReportDefinition* report = definitionOf(stream);
  // Files of the current version hold sizes that need no scaling; a different letter alone does
  // not count as older. For the others scaledFont still decides by the report's settings.
  if (report->GetDocument()->fileVersion.withoutLetter() < kCurrentFileVersion.withoutLetter())
    SetFont(scaledFont(look_.GetFont(), report, Scaling::FromOlder));
  return 0;
}

// Reads what text and fields have in common. Both call this first and then begin their own part of
// the older form. An element stored without a look keeps the one it has.
ErrorCode RDParagraphElement::SerializeEx(QMArchive& archive) {
  std::unique_ptr<RDFontColour> look;
  if (auto e = skipArchivedParagraph(archive)) return e;
  if (auto e = RDFontColour::ReadFromArchive(archive, look)) return e;
  if (look) look_ = std::move(*look);
  SetFont(scaledFont(look_.GetFont(), definitionOf(archive), Scaling::FromOlder));
  return 0;
}

// ---- Runs of text

ErrorCode RDTextElement::SaveTSLV(QMTSLVStream& stream) {
  if (auto e = stream.BeginRecord(kTag, kRecordVersion, 4)) return e;
  // The bytes depend on the font, though the font is written after them.
  if (auto e = stream.WriteStringInCharset(text_, charSetOf(look_))) return e;
  if (auto e = stream.WriteLong(characterSpacing_)) return e;
  if (auto e = stream.EndRecord()) return e;
  if (auto e = saveLook(stream)) return e;
  return writeEndMark(stream, kEndTag);
}

ErrorCode RDTextElement::LoadTSLV(QMTSLVStream& stream) {
  if (auto e = stream.ReadString(text_)) return e;
  if (auto e = readLaterLong(stream, characterSpacing_)) return e;
  if (auto e = stream.EndReadRecord()) return e;
  if (auto e = loadLook(stream)) return e;
  // This has to wait for the look, as the text comes first in the record and its character set is
  // not known until the font is.
  if (charSetOf(look_) == kSymbolCharset) text_ = fromSymbolText(text_);
  return readEndMark(stream, kEndTag);
}

ErrorCode RDTextElement::SerializeEx(QMArchive& archive) {
  if (auto e = RDParagraphElement::SerializeEx(archive)) return e;
  if (auto e = beginOlderForm(archive)) return e;
  if (auto e = archive.ReadString(text_)) return e;
  // The base class has read the font by now, which tells the character set of the bytes.
  text_ = inCharSet(std::move(text_), charSetOf(look_));
  return 0;
}

// LoadFromArchive reads in this same order. Unlike in the records, the font goes in as it is,
// without scaling.
ErrorCode RDTextElement::StoreToArchive(QMArchive& archive) const {
  if (auto e = look_.WriteArchive(archive)) return e;
  if (auto e = archive.WriteString(text_)) return e;
  return archive.WriteLong(characterSpacing_);
}

ErrorCode RDTextElement::LoadFromArchive(QMArchive& archive, RDSection& target) {
  if (auto e = look_.ReadArchive(archive, *target.GetReportDefinition())) return e;
  if (auto e = archive.ReadString(text_)) return e;
  return archive.ReadLong(characterSpacing_);
}

// ---- Fields

ErrorCode RDFieldElement::SaveTSLV(QMTSLVStream& stream) {
  if (auto e = stream.BeginRecord(kTag, kRecordVersion, 1)) return e;
  if (auto e = field_.Save(stream)) return e;
  if (auto e = stream.WriteLong(width)) return e;
  if (auto e = stream.WriteLong(characterSpacing_)) return e;
  if (auto e = stream.EndRecord()) return e;
  if (auto e = saveLook(stream)) return e;
  if (auto e = format_.SaveTSLV(stream)) return e;
  return writeEndMark(stream, kEndTag);
}

ErrorCode RDFieldElement::LoadTSLV(QMTSLVStream& stream) {
  if (auto e = field_.Load(stream)) return e;
  if (auto e = stream.ReadLong(width)) return e;
  if (auto e = readLaterLong(stream, characterSpacing_)) return e;
  if (auto e = stream.EndReadRecord()) return e;
  if (auto e = loadLook(stream)) return e;
  if (auto e = format_.ReadTSLV(stream)) return e;
  // These two steps come after the field, the look and the format have all been read; SerializeEx
  // keeps the same order.
  TakeSystemFormats();
  bindFormulas();
  return readEndMark(stream, kEndTag);
}

ErrorCode RDFieldElement::SerializeEx(QMArchive& archive) {
  std::unique_ptr<RDFieldFormat> format;
  if (auto e = RDParagraphElement::SerializeEx(archive)) return e;
  if (auto e = beginOlderForm(archive)) return e;
  if (auto e = readArchivedField(archive, field_)) return e;
  if (auto e = RDFieldFormat::ReadFromArchive(archive, format)) return e;
  if (format) format_ = std::move(*format);
  TakeSystemFormats();
  bindFormulas();
  // Each field takes one number from this stream, so fields must be read in the order in which
  // they were stored. Without the stream the width stays as it was.
  QMArchive* beside = archive.GetSlipStream(kFieldWidthStream);
  return beside ? beside->ReadLong(width) : 0;
}

ErrorCode RDFieldElement::StoreToArchive(QMArchive& archive) const {
  // The field writes its own description, so an element without one is refused before anything is
  // written.
  if (!field_) return QMSetError(error::notSupported);
  if (auto e = look_.WriteArchive(archive)) return e;
  if (auto e = format_.WriteArchive(archive)) return e;
  if (auto e = field_->WriteEmbeddedDescription(archive)) return e;
  if (auto e = archive.WriteLong(width)) return e;
  return archive.WriteLong(characterSpacing_);
}

ErrorCode RDFieldElement::LoadFromArchive(QMArchive& archive, RDSection& target) {
  RDReportDefinition* report = target.GetReportDefinition();
  if (!report) return QMSetError(error::notSupported);
  {
    // The scope ends before the field is read and set.
    const RDReportDefinition::BusyScope busy(*report);  // its formulas cannot compile before it has its field
    if (auto e = look_.ReadArchive(archive, *report)) return e;
    if (auto e = format_.ReadArchive(archive, *report)) return e;
  }
  RDFieldDefinition* field = nullptr;
  if (auto e = report->GetFieldManager().ReadEmbeddedField(archive, field, &target)) return e;
  // Reading may succeed and still give no field, which counts as a failure here: the element would
  // have nothing to show.
  if (!field) return QMSetError(error::notSupported);
  SetFieldDefinition(field);
  if (auto e = archive.ReadLong(width)) return e;
  return archive.ReadLong(characterSpacing_);
}

ErrorCode RDFieldElement::SaveToGlobalMemory(std::string& block) const {
  return guarded([&]() -> ErrorCode {
    QMMemFile file;
    // Without a field there is no document to pass, and StoreToArchive then refuses.
    QMArchive archive(file, CArchive::store, field_ ? field_->GetDocument() : nullptr,
                      /*textInMemory=*/true);
    if (auto e = StoreToArchive(archive)) return e;
    // Closing flushes the archive's buffer into the file. Detached earlier, the block could lack
    // its end. The caller's block is left alone if anything fails.
    if (auto e = archive.Close()) return e;
    block = file.Detach();
    return 0;
  });
}

// Takes a block from SaveToGlobalMemory; textInMemory must be the same on both sides. After a
// failure the element may be partly loaded.
ErrorCode RDFieldElement::LoadFromGlobalMemory(std::string block, RDSection& target) {
  return guarded([&] {
    QMMemFile file(std::move(block));
    QMArchive archive(file, CArchive::load, target.GetDocument(), /*textInMemory=*/true);
    return LoadFromArchive(archive, target);
  });
}

}  // namespace vr
