// How pairs, areas and sections are stored. Their headers show the records; older reports hold these objects:
//
//   pair      1280, report, place, header area, footer area, a version, the kind's fields
//   area      name, 1280, options, pair, place, sections, a number
//   section   name, 1280, area, place, height, ruler, options, objects, 1280
//
// and undo keeps:
//
//   group     place, its three settings, XML tag, header area, footer area
//   area      a number, options, identity
//   section   place, height, options, has ruler, [ruler], identity; the objects lie beside it
//   identity  name, dispatch id, XML tag, XML flag
//
// What a file says of an area's or a section's place and owner is read, but it is the holder that sets them.
#include "platform/base/enum_size.h"
#include "platform/ole/ole.h"
#include "report/bands/areas.h"
#include "report/bands/rulers.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/objects/drawing_object.h"
#include "report/objects/object_records.h"

namespace vr {
namespace {

// An area is opened by 138, and 139 closes it after the last of its sections. A section's record
// 140 has no end mark of its own, because it lies inside the record of its band, whose row in
// kBands gives the closing tag.
constexpr uint16_t kAreaTag = 138, kAreaEndTag = 139, kSectionTag = 140;
constexpr uint16_t kArchivedWithCopies = 1281;

// Saving looks a row up by its kind and reading by its start tag, so both have to be unique in the
// table.
struct PairRow {
  AreaKind kind;
  uint16_t start, end;
  std::unique_ptr<RDAreaPair> (*make)();
};
// Gives the makers one common type, so that kPairs can hold them as plain function pointers. The
// make_unique call itself returns a pointer to the derived class, which would not match the row.
template <class Pair>
std::unique_ptr<RDAreaPair> makePair() {
  return std::make_unique<Pair>();
}
constexpr PairRow kPairs[] = {
    {AreaKind::Report, 130, 131, makePair<RDReportAreaPair>},
    {AreaKind::Page, 132, 133, makePair<RDPageAreaPair>},
    {AreaKind::Detail, 134, 135, makePair<RDDetailArea>},
    {AreaKind::Group, 136, 137, makePair<RDGroupAreaPair>},
};
// AreaKind has five values and None has no pair, so four rows are needed. A kind added without a
// row would make the search in SaveTSLV run to the end of the table; this stops it when compiling.
static_assert(1 + std::size(kPairs) == enumSize<AreaKind>());

// The order here is the order in the record and in undo. The older archived form takes the first
// two steps by position, so a new step belongs behind them.
constexpr Step<RDGroupAreaPair> kGroupSteps[] = {
    field<&RDGroupAreaPair::repeatGroupHeader>(As::Short),
    field<&RDGroupAreaPair::keepGroupTogether>(As::Short),
    field<&RDGroupAreaPair::groupIndent>(As::Long, {.group = 1}),  // older records end before it
};
constexpr auto kArchivedGroupSteps = std::span(kGroupSteps).first<2>();

// Enters the next record, which must begin one of the kinds.
template <class Rows, class Row>
ErrorCode enterKind(QMTSLVStream& stream, const Rows& rows, const Row*& row) {
  uint16_t tag, version;
  uint32_t length;
  if (auto e = stream.ReadRecordHeader(tag, version, length)) return e;
  const auto found = std::ranges::find(rows, tag, &Row::start);
  if (found == std::end(rows)) return QMSetError(error::notSupported);
  row = &*found;
  // A version above kRecordVersion may be laid out in a way that the readers do not know. Older
  // ones pass, and the readers tell by the bytes left where they end. On success the record is
  // still open, and the caller has to end it.
  return version > kRecordVersion ? QMSetError(error::unsupportedVersion) : 0;
}

// The readers take their counts into a uint16_t with ReadWord, so a count has to be written as a
// word.
ErrorCode writeCount(QMTSLVStream& stream, int64_t count) {
  return FieldSink(stream, true).Count(As::Word, count);
}

// How the first record of an area or a section ends. Older ones end sooner.
ErrorCode endWithXml(QMTSLVStream& stream, const RDXmlTag& tag, bool flag) {
  if (auto e = tag.SaveToStream(stream)) return e;
  if (auto e = stream.WriteShort(flag)) return e;
  return stream.EndRecord();
}

// Each value is asked for separately, since a record may end before either. One that ends after
// the tag leaves the flag as the object had it. The order must match endWithXml.
ErrorCode leaveAfterXml(QMTSLVStream& stream, RDXmlTag& tag, bool& flag) {
  FieldSink sink(stream, false);
  if (stream.BytesLeftInRecord())
    if (auto e = tag.LoadTags(stream)) return e;
  if (stream.BytesLeftInRecord())
    if (auto e = TransferValue(sink, flag, As::Short)) return e;
  return stream.EndReadRecord();
}

// Undo brings back all by which clients and XML know an area or a section.
template <class Band>
ErrorCode writeIdentity(QMArchive& archive, Band& band) {
  if (auto e = band.WriteName(archive)) return e;
  if (auto e = archive.WriteLong(band.dispatchId)) return e;
  if (auto e = band.GetXmlTag().WriteTags(archive)) return e;
  return archive.WriteBool(band.suppressXmlTags);
}

// Reads in exactly the order of writeIdentity. A value added to only one of the two would shift
// everything behind it.
template <class Band>
ErrorCode readIdentity(QMArchive& archive, Band& band) {
  FieldSink sink(archive);
  if (auto e = band.ReadName(archive)) return e;
  if (auto e = archive.ReadLong(band.dispatchId)) return e;
  if (auto e = band.GetXmlTag().ReadTags(archive)) return e;
  return TransferValue(sink, band.suppressXmlTags, As::Short);
}

// The list never has holes, since its items may look at it while they are read.
template <class T>
ErrorCode readArchivedList(QMArchive& archive, const std::function<void(std::unique_ptr<T>)>& add) {
  // A count of 2 reads two items and hands each to add before the next is begun. Zero or less
  // reads none and succeeds. A null item is an error, and the items added before it stay in the
  // list.
  int32_t count;
  if (auto e = archive.ReadLong(count)) return e;
  for (; count > 0; --count) {
    std::unique_ptr<T> item;
    if (auto e = archive.ReadObject(item)) return e;
    if (!item) return QMSetError(error::notSupported);
    add(std::move(item));
  }
  return 0;
}

// The older form is only read, so storing is refused before anything is touched. The call names
// the base class so that the base's own version runs: a virtual call would come back to the area
// or section that is calling, and never end.
ErrorCode beginNamedOlderForm(QMArchive& archive, RDNamedObjectWithProxy& object) {
  if (archive.IsStoring()) return QMSetError(error::notSupported);
  if (auto e = object.RDNamedObjectWithProxy::SerializeEx(archive)) return e;
  return beginOlderForm(archive);
}

// Only the footer of the details is no band.
bool holdsStraySections(const RDArea& area) {
  const RDAreaIdentifier& place = area.GetIdentifier();
  // An area without a pair does not know its place yet and passes. That is why
  // RDAreaPair::SerializeEx asks again once it has placed the area.
  return area.GetAreaPair() && !area.GetSections().IsEmpty() && !bandRow(place.kind, place.header);
}

}  // namespace

// ---- Pairs

ErrorCode RDAreaPair::SaveTSLV(QMTSLVStream& stream) {
  // The row is used without a test, so a pair of kind None must not get here. Both areas must
  // exist as well.
  const PairRow& row = *std::ranges::find(kPairs, GetKind(), &PairRow::kind);
  FieldSink sink(stream, true);
  if (auto e = stream.BeginRecord(row.start, kRecordVersion, 1)) return e;
  if (auto e = transferOwnFields(sink)) return e;
  if (auto e = xmlTag_.SaveToStream(stream)) return e;
  if (auto e = stream.EndRecord()) return e;
  // Only the record just ended holds the pair's own fields. The rest follows beside it up to the
  // end mark, so a details pair gives 134, its place, two areas and 135. readRecords expects this
  // order.
  if (auto e = identifier_.SaveTSLV(stream)) return e;
  if (auto e = header_->SaveTSLV(stream)) return e;
  if (auto e = footer_->SaveTSLV(stream)) return e;
  if (auto e = transferOwnRecords(stream, true)) return e;
  return writeEndMark(stream, row.end);
}

// The result stays null until the end mark has been read. A pair that fails halfway is deleted
// with the local pointer, so the caller never gets half of one.
ErrorCode RDAreaPair::CreateFromStream(QMTSLVStream& stream, std::unique_ptr<RDAreaPair>& result) {
  result = nullptr;
  return guarded([&]() -> ErrorCode {
    const PairRow* row = nullptr;
    if (auto e = enterKind(stream, kPairs, row)) return e;
    std::unique_ptr<RDAreaPair> pair = row->make();
    if (auto e = pair->readRecords(stream)) return e;
    if (auto e = readEndMark(stream, row->end)) return e;
    result = std::move(pair);
    return 0;
  });
}

// Begins inside the start record, which enterKind has entered, and leaves the end mark to
// CreateFromStream.
ErrorCode RDAreaPair::readRecords(QMTSLVStream& stream) {
  FieldSink sink(stream, false);
  if (auto e = transferOwnFields(sink)) return e;
  if (stream.BytesLeftInRecord())
    if (auto e = xmlTag_.LoadTags(stream)) return e;
  if (auto e = stream.EndReadRecord()) return e;

  report_ = definitionOf(stream);
  RDAreaPairIdentifier stored;
  if (auto e = stored.LoadTSLV(stream)) return e;
  // The start tag chose the class, and the stored kind has to agree with it. Tag 136 with the
  // stored kind Detail is refused, as it would give a group pair that calls itself details.
  if (!report_ || stored.kind != GetKind()) return QMSetError(error::notSupported);
  identifier_ = stored;

  header_ = std::make_unique<RDArea>();
  footer_ = std::make_unique<RDArea>();
  for (bool header : {true, false}) {
    // The area must have its place before it is read: its sections take their kind and side from
    // it, and RDSection::CreateFromStream refuses a section for which these give no band.
    GetArea(header).placeIn(*this, header);
    if (auto e = GetArea(header).ReadTSLV(stream)) return e;
  }
  return transferOwnRecords(stream, false);
}

ErrorCode RDAreaPair::SerializeEx(QMArchive& archive) {
  if (auto e = beginOlderForm(archive)) return e;
  RDAreaPairIdentifier stored;
  if (auto e = archive.ReadObjectReference(report_)) return e;
  if (auto e = stored.Serialize(archive)) return e;
  // The archived reference had to be read to reach what lies behind it, but the report that counts
  // is the one for which the archive is read.
  report_ = definitionOf(archive);
  if (!report_ || stored.kind != GetKind()) return QMSetError(error::notSupported);
  identifier_ = stored;

  for (bool header : {true, false}) {
    std::unique_ptr<RDArea>& area = header ? header_ : footer_;
    if (auto e = archive.ReadObject(area)) return e;
    // ReadObject makes the area together with its sections, so unlike in readRecords it can be
    // placed only afterwards. Sections in the footer of the details are found out only then.
    if (area) area->placeIn(*this, header);
    if (!area || holdsStraySections(*area)) return QMSetError(error::notSupported);
  }
  return readArchivedOwnFields(archive);
}

// A kind without fields of its own still has a version here, which must be read. The kinds that
// override this begin with a version too.
ErrorCode RDAreaPair::readArchivedOwnFields(QMArchive& archive) {
  return beginOlderForm(archive);
}

ErrorCode RDDetailArea::transferOwnFields(FieldSink& sink) {
  return TransferValue(sink, copiesToPrint, As::Word);
}

ErrorCode RDDetailArea::readArchivedOwnFields(QMArchive& archive) {
  uint16_t version;
  if (auto e = archive.ReadVersion({kArchiveVersion, kArchivedWithCopies}, &version)) return e;
  // Only 1281 is followed by the number of copies. With the other version nothing more is read,
  // and copiesToPrint stays as it was.
  return version == kArchivedWithCopies ? archive.ReadWord(copiesToPrint) : 0;
}

ErrorCode RDGroupAreaPair::transferOwnFields(FieldSink& sink) {
  return TransferFields(sink, *this, kGroupSteps);
}

// SaveTSLV and readRecords call this after both areas, so the options lie between the footer area
// and the end mark.
ErrorCode RDGroupAreaPair::transferOwnRecords(QMTSLVStream& stream, bool storing) {
  if (storing) return options_.SaveToStream(stream);
  if (auto e = options_.LoadFromStream(stream, this)) return e;
  options_.SetAttached(true);
  return 0;
}

// This form has the two flags but no indent, so groupIndent stays as it was.
ErrorCode RDGroupAreaPair::readArchivedOwnFields(QMArchive& archive) {
  FieldSink sink(archive);
  if (auto e = beginOlderForm(archive)) return e;
  if (auto e = TransferFields(sink, *this, kArchivedGroupSteps)) return e;
  if (auto e = options_.SerializeEx(archive)) return e;
  attachOptions();
  return 0;
}

// Neither the sections nor options_ are written: the areas add just their own settings, and
// RDSection::StoreToArchive keeps a section by itself. LoadFromArchive has to take the values back
// in the same order.
ErrorCode RDGroupAreaPair::StoreToArchive(QMFileBase& file) const {
  return guarded([&]() -> ErrorCode {
    auto& self = const_cast<RDGroupAreaPair&>(*this);  // for steps, which only read it while storing
    QMArchive archive(file, CArchive::store, report_ ? report_->GetDocument() : nullptr, true);
    FieldSink sink(archive);
    if (auto e = self.identifier_.Serialize(archive)) return e;
    if (auto e = self.transferOwnFields(sink)) return e;
    if (auto e = self.GetXmlTag().WriteTags(archive)) return e;
    for (bool header : {true, false})
      if (auto e = GetArea(header).StoreToArchive(archive)) return e;
    return archive.Close();
  });
}

ErrorCode RDGroupAreaPair::LoadFromArchive(QMFileBase& file, RDReportDefinition& report,
                                           std::unique_ptr<RDGroupAreaPair>& result) {
  result = nullptr;
  return guarded([&]() -> ErrorCode {
    auto group = std::make_unique<RDGroupAreaPair>();
    QMArchive archive(file, CArchive::load, report.GetDocument(), true);
    FieldSink sink(archive);
    if (auto e = group->identifier_.Serialize(archive)) return e;
    if (!group->IsGroupPair()) return QMSetError(error::notSupported);
    if (auto e = group->transferOwnFields(sink)) return e;
    if (auto e = group->GetXmlTag().ReadTags(archive)) return e;
    // The report and the areas have to be there before the loop, since RDArea::LoadFromArchive
    // dereferences its report definition to read the options.
    group->report_ = &report;
    group->createAreas();
    for (bool header : {true, false})
      if (auto e = group->GetArea(header).LoadFromArchive(archive)) return e;
    // Close can fail as well, so the group is handed out only after it.
    if (auto e = archive.Close()) return e;
    result = std::move(group);
    return 0;
  });
}

// ---- Areas

ErrorCode RDArea::SaveTSLV(QMTSLVStream& stream) {
  // The area's own record tells how many sections follow it. ReadTSLV loops by that number and
  // then expects 139, so a wrong count makes the whole area unreadable.
  if (auto e = stream.BeginRecord(kAreaTag, kRecordVersion, 4)) return e;
  if (auto e = stream.WriteLong(storedValue_)) return e;
  if (auto e = writeCount(stream, sections_.GetSize())) return e;
  if (auto e = RDNamedObjectWithProxy::SaveTSLV(stream)) return e;
  if (auto e = endWithXml(stream, xmlTag_, suppressXmlTags)) return e;
  if (auto e = identifier_.SaveTSLV(stream)) return e;
  if (auto e = options_.SaveTSLV(stream)) return e;
  for (auto& section : sections_)
    if (auto e = section->SaveTSLV(stream)) return e;
  return writeEndMark(stream, kAreaEndTag);
}

ErrorCode RDArea::ReadTSLV(QMTSLVStream& stream) {
  uint16_t count;
  if (auto e = enterRecord(stream, kAreaTag)) return e;
  if (auto e = stream.ReadLong(storedValue_)) return e;
  if (auto e = stream.ReadWord(count)) return e;
  // A record may end right after the count. The area then keeps the name that it had.
  if (stream.BytesLeftInRecord())
    if (auto e = LoadTSLV(stream)) return e;
  if (auto e = leaveAfterXml(stream, xmlTag_, suppressXmlTags)) return e;
  if (auto e = RDAreaIdentifier().LoadTSLV(stream)) return e;
  if (auto e = options_.ReadTSLV(stream)) return e;
  // Each section is added before the next is read, because CreateFromStream takes the size of the
  // list as the index: the first gets 0, the second 1.
  while (count--) {
    std::unique_ptr<RDSection> section;
    if (auto e = RDSection::CreateFromStream(stream, *this, section)) return e;
    AddSection(std::move(section));
  }
  return readEndMark(stream, kAreaEndTag);
}

ErrorCode RDArea::SerializeEx(QMArchive& archive) {
  // Takes the pair that the archive names only to step over it. RDAreaPair::SerializeEx places the
  // area afterwards.
  RDAreaPair* named = nullptr;
  if (auto e = beginNamedOlderForm(archive, *this)) return e;
  if (auto e = options_.SerializeEx(archive)) return e;
  if (auto e = archive.ReadBorrowedObject(named)) return e;
  if (auto e = RDAreaIdentifier().Serialize(archive)) return e;
  if (auto e = readArchivedList<RDSection>(archive, [&](auto section) { AddSection(std::move(section)); }))
    return e;
  if (holdsStraySections(*this)) return QMSetError(error::notSupported);
  return archive.ReadLong(storedValue_);
}

// The sections are left out, so LoadFromArchive brings back the settings and the identity and does
// not touch sections_.
ErrorCode RDArea::StoreToArchive(QMArchive& archive) {
  if (auto e = archive.WriteLong(storedValue_)) return e;
  if (auto e = options_.WriteArchive(archive)) return e;
  return writeIdentity(archive, *this);
}

ErrorCode RDArea::LoadFromArchive(QMArchive& archive) {
  if (auto e = archive.ReadLong(storedValue_)) return e;
  if (auto e = options_.ReadArchive(archive, *GetReportDefinition())) return e;
  return readIdentity(archive, *this);
}

// ---- Sections

ErrorCode RDSection::SaveTSLV(QMTSLVStream& stream) {
  // Asked before anything is written: a section in the footer of the details has no tags, and is
  // refused without leaving a record open.
  const BandRow* band = bandRow(GetAreaKind(), IsHeader());
  if (!band) return QMSetError(error::notSupported);
  // Two records are opened, one inside the other, and two must be ended: endWithXml ends 140, and
  // the EndRecord behind it ends the band's. A details section thus gives 149 with 140 inside, its
  // contents, and 150.
  if (auto e = stream.BeginRecord(band->start, kRecordVersion, 4)) return e;
  if (auto e = stream.BeginRecord(kSectionTag, kRecordVersion, 4)) return e;
  if (auto e = stream.WriteLong(height_.design())) return e;
  // The ruler follows only after the objects, so the record says in advance whether one will come.
  if (auto e = stream.WriteShort(ruler_ != nullptr)) return e;
  if (auto e = writeCount(stream, objects_.GetSize())) return e;
  if (auto e = RDNamedObjectWithProxy::SaveTSLV(stream)) return e;
  if (auto e = endWithXml(stream, xmlTag_, suppressXmlTags)) return e;
  if (auto e = stream.EndRecord()) return e;

  if (auto e = identifier_.SaveTSLV(stream)) return e;
  if (auto e = options_.SaveTSLV(stream)) return e;
  for (auto& object : objects_)
    if (auto e = object->SaveTSLV(stream)) return e;
  if (ruler_)
    if (auto e = ruler_->SaveTSLV(stream)) return e;
  return writeEndMark(stream, band->end);
}

ErrorCode RDSection::CreateFromStream(QMTSLVStream& stream, RDArea& area,
                                      std::unique_ptr<RDSection>& result) {
  result = nullptr;
  return guarded([&]() -> ErrorCode {
    const BandRow* band = nullptr;
    if (auto e = enterKind(stream, kBands, band)) return e;
    auto section = std::make_unique<RDSection>();
    // The count in the area's record is a word, so at most 65535 sections are read, and the last
    // index, 65534, still fits.
    section->placeIn(area, uint16_t(area.GetSections().GetSize()));
    if (!bandRow(section->GetAreaKind(), section->IsHeader())) return QMSetError(error::notSupported);
    if (auto e = section->readRecords(stream)) return e;
    // The tag decides only which end mark must follow, while the area decides the kind. A section
    // stored as 145 in the header of the details becomes a details section, but has to end with
    // 146.
    if (auto e = readEndMark(stream, band->end)) return e;
    result = std::move(section);
    return 0;
  });
}

ErrorCode RDSection::readRecords(QMTSLVStream& stream) {
  uint16_t hasRuler, count;
  if (auto e = enterRecord(stream, kSectionTag)) return e;
  if (auto e = stream.ReadLong(height_.design())) return e;
  if (auto e = stream.ReadWord(hasRuler)) return e;
  if (auto e = stream.ReadWord(count)) return e;
  if (auto e = LoadTSLV(stream)) return e;
  if (auto e = leaveAfterXml(stream, xmlTag_, suppressXmlTags)) return e;
  // Ends the band's record, which CreateFromStream entered. leaveAfterXml has ended only the 140
  // inside it.
  if (auto e = stream.EndReadRecord()) return e;

  if (auto e = RDSectionIdentifier().LoadTSLV(stream)) return e;
  if (auto e = options_.ReadTSLV(stream)) return e;
  while (count--) {
    std::unique_ptr<RDReportObject> object;
    if (auto e = RDReportObject::CreateFromStream(stream, this, object)) return e;
    AddObject(std::move(object));
  }
  return hasRuler ? needRuler().ReadTSLV(stream) : 0;
}

ErrorCode RDSection::SerializeEx(QMArchive& archive) {
  RDArea* named = nullptr;
  if (auto e = beginNamedOlderForm(archive, *this)) return e;
  if (auto e = archive.ReadBorrowedObject(named)) return e;
  if (auto e = RDSectionIdentifier().Serialize(archive)) return e;
  if (auto e = archive.ReadLong(height_.design())) return e;
  if (auto e = archive.ReadObject(ruler_)) return e;
  // The link back to the section is set here, before the objects are added.
  if (ruler_) ruler_->section_ = this;
  if (auto e = options_.SerializeEx(archive)) return e;
  if (auto e = readArchivedList<RDReportObject>(archive, [&](auto object) { AddObject(std::move(object)); }))
    return e;
  return beginOlderForm(archive);
}

// Splits the section in two: its settings go to the archive, its objects into the list as copies
// in clipboard form. LoadFromArchive needs both halves. If copying fails, the list holds only the
// objects before the failure, so it must not be used after an error.
ErrorCode RDSection::StoreToArchive(QMArchive& archive, std::vector<StoredSectionObject>& stored) {
  if (auto e = identifier_.Serialize(archive)) return e;
  if (auto e = archive.WriteLong(height_.design())) return e;
  if (auto e = options_.WriteArchive(archive)) return e;
  if (auto e = StoreGuidelines(archive)) return e;
  if (auto e = writeIdentity(archive, *this)) return e;

  stored.clear();
  return guarded([&]() -> ErrorCode {
    for (auto& object : objects_) {
      auto data = std::make_shared<COleDataSource>();
      if (auto e = object->CopyToClipboard(*data, {})) return e;
      const bool endsHere = std::ranges::count(spanning_, object.get()) > 0;
      stored.push_back({std::move(data), object->GetContentRect(), endsHere});
    }
    return 0;
  });
}

// The flag is written even without a ruler, so that LoadGuidelines can tell this state and drops a
// ruler that the section has by then.
ErrorCode RDSection::StoreGuidelines(QMArchive& archive) const {
  if (auto e = archive.WriteBool(ruler_ != nullptr)) return e;
  return ruler_ ? ruler_->StoreToMemory(archive) : 0;
}

ErrorCode RDSection::LoadGuidelines(QMArchive& archive) {
  uint16_t hasRuler;
  if (auto e = archive.ReadWord(hasRuler)) return e;
  if (hasRuler) return needRuler().LoadFromMemory(archive);
  ruler_ = nullptr;
  return 0;
}

ErrorCode RDSection::restoreObject(const StoredSectionObject& stored) {
  // Stays null if there is no data, which then ends in the same error as data that yields no
  // object.
  std::unique_ptr<RDReportObject> read;
  if (stored.data)
    if (auto e = RDReportObject::CreateFromDataObject(*stored.data, this, read)) return e;
  if (!read) return QMSetError(error::notSupported);
  RDReportObject& object = AddObject(std::move(read));
  object.SetRect(stored.rect);
  // The object knows its end by a place in the report's list, where another section stands meanwhile.
  if (stored.endsHere && object.IsDrawingObject()) static_cast<RDDrawingObject&>(object).SetEndSection(this);
  return 0;
}

ErrorCode RDSection::LoadFromArchive(QMArchive& archive, RDArea& area, uint16_t index,
                                     std::span<const StoredSectionObject> objects,
                                     std::unique_ptr<RDSection>& result) {
  result = nullptr;
  RDReportDefinition* report = area.GetReportDefinition();
  // The options are read with the help of the report, so an area without one is refused before
  // anything is made.
  if (!report) return QMSetError(error::notSupported);
  return guarded([&]() -> ErrorCode {
    auto section = std::make_unique<RDSection>();
    section->placeIn(area, index);
    for (const StoredSectionObject& object : objects)  // first, for the guidelines to find them
      if (auto e = section->restoreObject(object)) return e;

    // From here on the order is that of StoreToArchive: place, height, options, guidelines,
    // identity. The objects came from the list and not from the archive, so restoring them first
    // shifts nothing.
    if (auto e = RDSectionIdentifier().Serialize(archive)) return e;
    if (auto e = archive.ReadLong(section->height_.design())) return e;
    if (auto e = section->options_.ReadArchive(archive, *report)) return e;
    if (auto e = section->LoadGuidelines(archive)) return e;
    if (auto e = readIdentity(archive, *section)) return e;
    result = std::move(section);
    return 0;
  });
}

}  // namespace vr
