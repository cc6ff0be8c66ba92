// What every document stores about itself, as record 0 or in an archive behind the word 1280:
//
//   date, time       compact long each   of the last change
//   next stream id   compact long
//   subdocuments     compact count, then the number of each as a compact long
//   save preview     compact; not in archives, and older records end before it
#include "framework/document/document.h"
#include "framework/document/ole_item.h"
#include "framework/document/summary_info.h"
#include "framework/objects/record_form.h"

namespace vr {
namespace {

struct Header {
  int32_t day, seconds;
  uint32_t nextStreamId;
  std::vector<uint32_t> subdocuments;
  bool savePreview;
};

constexpr uint16_t kRecordVersion = 0x700, kArchiveVersion = 1280;
constexpr Step<Header> kHeaderSteps[] = {
    field<&Header::day>(As::CompactLong),
    field<&Header::seconds>(As::CompactLong),
    field<&Header::nextStreamId>(As::CompactLong),
    valueList<&Header::subdocuments, As::CompactLong>(As::Compact),
    field<&Header::savePreview>(As::Compact, {.group = 1}),
};
constexpr RecordForm<Header> kRecordForm{0, kRecordVersion, 2, kHeaderSteps};
// Archives have the first four fields, without the preview.
constexpr RecordForm<Header> kArchiveForm{0, kArchiveVersion, 0, std::span(kHeaderSteps).first(4),
                                          kArchiveVersion};

}  // namespace

ErrorCode QMDoc::transferHeader(FieldSink& sink) {
  const RecordForm<Header>& form = sink.Archive() ? kArchiveForm : kRecordForm;
  SummaryInfo* summary = IsRootDocument() && rootStorage ? summary_.get() : nullptr;
  Header header{modificationDate.day, modificationDate.seconds, nextStreamId, {}, savePreview};
  if (sink.IsStoring()) {
    if (summary && !summary->WriteToStorage(*rootStorage)) return QMGetCurrentError().code();
    for (auto& subdocument : subdocuments_) header.subdocuments.push_back(subdocument->number_);
    return Transfer(sink, header, form);
  }

  if (auto e = Transfer(sink, header, form)) return e;
  if (summary) summary->ReadFromStorage(*rootStorage);  // a document opens without one too
  modificationDate = {header.day, header.seconds};
  savePreview = header.savePreview;
  RaiseNextStreamId(header.nextStreamId);
  for (uint32_t number : header.subdocuments)
    if (!addSubdocument(number)) return QMSetError(error::memoryFull);
  return 0;
}

ErrorCode QMDoc::SaveTSLV(QMTSLVStream& records) {
  FieldSink sink(records, true);
  return guarded([&] { return transferHeader(sink); });
}

ErrorCode QMDoc::LoadTSLV(QMTSLVStream& records) {
  FieldSink sink(records, false);
  return guarded([&] { return transferHeader(sink); });
}

ErrorCode QMDoc::SerializeEx(QMArchive& archive, intptr_t argument) {
  FieldSink sink(archive);
  if (auto e = guarded([&] { return transferHeader(sink); })) return e;
  return archive.IsStoring() ? SaveSubdocuments(0) : LoadSubdocuments(argument != 0);
}

void QMDoc::Serialize(CArchive& archive) {
  Serialize(static_cast<QMArchive&>(archive), 0);
}

void QMDoc::Serialize(QMArchive& archive, intptr_t argument) {
  static constexpr ArchivedClass kItemClass[] = {archived<QMOleItem>("QMOleItem")};
  registerArchivedClasses(kItemClass);
  QMThrowError(SerializeEx(archive, argument));
  COleDocument::Serialize(archive);
}

// ---- "Contents" as an archive

// A storage without contents is that of no document, so it counts as another format.
static void throwUnlessOpen(ErrorCode e) {
  QMThrowError(e == error::fileNotFound ? QMSetError(error::archiveBadSchema, e) : e);
}

void QMDoc::WriteContents(intptr_t) {
  QMOleStreamFile file;
  throwUnlessOpen(file.CreateStream(*rootStorage, kContents,
                                    CFile::modeCreate | CFile::modeReadWrite | CFile::shareExclusive));
  QMArchive archive(file, CArchive::store, this);
  Serialize(archive);
  QMThrowError(archive.Close());
  QMThrowError(file.Close());
  if (HRESULT status = rootStorage->Commit(STGC_ONLYIFCURRENT); failed(status)) throw COleException(status);
}

void QMDoc::LoadFromStorage() {
  constexpr uint32_t kRead = CFile::modeRead | CFile::shareExclusive;
  QMOleStreamFile file;
  if (file.OpenStream(*rootStorage, kContents, kRead))
    throwUnlessOpen(file.CreateStream(*rootStorage, kContents, kRead | CFile::modeCreate));
  uint64_t length = 0;
  QMThrowError(file.GetLength(length));
  if (!length) return;
  try {
    QMArchive archive(file, CArchive::load, this);
    Serialize(archive);
  } catch (...) {
    DeleteContents();
    throw;
  }
}

}  // namespace vr
