/*
 * A document for tests that holds a text, pictures and subdocuments of its own kind. Each document
 * is saved twice over, as a record in its contents stream and as many lines in a second stream, so
 * that describe() can tell whether both come from the same save. sample() and open() give a tree,
 * write() changes it throughout, and WriteContents and LoadContents must handle the fields in the
 * same order. The free functions turn files and storages into short strings that tests can
 * compare.
 */
#include "notes.h"

#include "framework/document/ole_item.h"
#include "framework/objects/record_stream.h"

namespace vr {
namespace {

constexpr uint32_t kRead = CFile::modeRead | CFile::shareExclusive;
constexpr uint32_t kMake = CFile::modeCreate | CFile::modeReadWrite | CFile::shareExclusive;
constexpr uint16_t kTag = 100, kVersion = 0x700;

// Stays above the 4096 bytes below which a compound file packs streams together: "a" gives 3000
// lines of 2 bytes. The line break also lets the loop end for an empty text.
std::string repeated(const std::string& text) {  // long enough for sectors of its own
  std::string all;
  while (all.size() < 6000) all += text + '\n';
  return all;
}

}  // namespace

Notes::~Notes() {
  if (whenDeleted) whenDeleted();
}

Kept<Notes> Notes::sample(const std::string& text) {
  auto notes = makeKept<Notes>();
  if (!notes->OnNewDocument()) throw std::runtime_error("no new document");
  notes->addSub(text);
  notes->addSub(text).addSub(text);
  // The subdocuments have their text already; this adds the root's text and title and marks the
  // whole tree as modified.
  notes->write(text);
  return notes;
}

Kept<Notes> Notes::open(const std::string& path, OpenMode mode, bool privateCopy) {
  auto notes = makeKept<Notes>();
  // On an error the new document is dropped here and the caller gets null.
  return notes->OpenDocumentEx(path, mode, privateCopy) ? nullptr : std::move(notes);
}

Notes& Notes::addSub(const std::string& subText) {
  // The cast relies on CreateSubdocument making a Notes. The parent keeps it, and the caller gets
  // a mere reference.
  auto* made = static_cast<Notes*>(CreateSubdocument());
  if (!made) throw std::runtime_error("no subdocument");
  made->text = subText;
  return *made;
}

void Notes::write(const std::string& newText) {
  text = newText;
  if (IsRootDocument()) GetSummaryInfo()->SetTitle(text);
  for (size_t i = 0; i < GetSubdocuments().size(); ++i) sub(i).write(text);
  SetModified(true);
}

void Notes::WriteContents(intptr_t argument) {
  QMOleStreamFile file;
  QMThrowError(file.CreateStream(*rootStorage, kContents, kMake));
  QMTSLVStream records(&file, kVersion);
  QMThrowError(records.BeginRecord(kTag, kVersion, 4));
  QMThrowError(SaveTSLV(records));
  // Zero means that no stream was chosen yet. Later saves keep the number and so replace the same
  // stream.
  if (!streamId_) streamId_ = nextStreamId;  // drawn after the header was written
  QMThrowError(records.WriteStringInCharset(text));
  QMThrowError(records.WriteDWord(streamId_));
  // The count goes ahead of the pictures, because LoadContents has to know how many to read.
  QMThrowError(records.WriteDWord(uint32_t(pictures.size())));
  for (QMOleItem* picture : pictures) QMThrowError(picture->SaveToStream(records));
  QMThrowError(records.EndRecord());
  // The record must have left its buffer before the storage is committed below.
  QMThrowError(records.Flush());
  QMThrowError(SaveSubdocuments(argument));
  auto stream = OpenStreamFile(streamId_, kMake, "Lines");
  if (!stream) QMThrowCurrentError();
  QMThrowError(stream->Write(repeated(text).data(), repeated(text).size()));
  // With STGC_ONLYIFCURRENT the commit fails if someone else has committed changes since the
  // storage was opened.
  if (HRESULT status = rootStorage->Commit(STGC_ONLYIFCURRENT); failed(status)) throw COleException(status);
  if (afterWriting) afterWriting();
}

void Notes::LoadContents(bool withoutData) {
  loadedWithoutData = withoutData;
  QMOleStreamFile file;
  QMThrowError(file.OpenStream(*rootStorage, kContents, kRead));
  QMTSLVStream records(&file, kVersion);
  uint16_t version = kVersion;
  uint32_t length, count = 0;
  QMThrowError(records.FindRecord(kTag, version, QMTSLVStream::kEndOfContents, length));
  QMThrowError(LoadTSLV(records));
  QMThrowError(records.ReadString(text));
  QMThrowError(records.ReadDWord(streamId_));
  QMThrowError(records.ReadDWord(count));
  while (count--) QMThrowError(pictures.emplace_back(new QMOleItem(*this))->LoadFromStream(records));
  QMThrowError(LoadSubdocuments(withoutData));
}

// Gives the line that fills the stream, or a word for what went wrong. Lines that differ, as after
// a partly overwritten stream, give "mixed"; so would a text that has a line break itself.
std::string Notes::storedText() {
  auto stream = OpenStreamFile(streamId_, kRead, "Lines");
  uint64_t length;
  if (!stream || stream->GetLength(length)) return "no stream";
  std::string all(length, '\0');
  if (stream->ReadAll(all.data(), all.size())) return "unreadable";
  std::string first = all.substr(0, all.find('\n'));
  return all == repeated(first) ? first : "mixed";
}

// For sample("a") this gives "a[1:a 2:a[1:a]]". Stored text and title appear only where they
// differ from the text in memory.
std::string Notes::describe() {
  std::string all = text, stored = storedText();
  if (stored != text) all += "(stored: " + stored + ")";
  if (IsRootDocument() && GetSummaryTitle() != text) all += "(title: " + GetSummaryTitle() + ")";
  for (size_t i = 0; i < GetSubdocuments().size(); ++i)
    all += (i ? " " : "[") + std::to_string(sub(i).GetSubdocumentNumber()) + ":" + sub(i).describe();
  return GetSubdocuments().empty() ? all : all + "]";
}

void Notes::ReportSaveLoadError(const std::string& path, ErrorCode code, bool saving) {
  heard += saving ? "not-saved " : "not-opened ";
  // The call is recorded in any case, but the base class reports it only on request.
  if (showsFailures) QMDoc::ReportSaveLoadError(path, code, saving);
}

// Opens the file afresh, so the answer shows what was saved and not what some open document holds.
std::string describeFile(const std::string& path) {
  auto notes = Notes::open(path);
  return notes ? notes->describe() : "none";
}

// Must match what describe() makes of Notes::sample(t).
std::string sampleOf(const std::string& t) {
  return t + "[1:" + t + " 2:" + t + "[1:" + t + "]]";
}

std::string elementsOf(IStorage& storage) {
  std::vector<StorageStat> elements;
  if (failed(storage.Elements(elements))) return "gone";
  // Sorted, so that the result does not depend on the order in which the storage lists its
  // elements.
  std::ranges::sort(elements, {}, &StorageStat::name);
  std::string names;
  for (auto& element : elements) names += (names.empty() ? "" : "|") + element.name;
  return names;
}

// Follows the causes of the current error down to the first OLE error; S_OK means that there is
// none.
HRESULT failedStatus() {
  for (QMErrorInfoPtr e = QMGetCurrentError(); e; e = e->cause())
    if (e->code() == error::oleError) return e->status();
  return S_OK;
}

}  // namespace vr
