/*
 * Files are opened in various modes, to see what the opener may then do, what becomes of the file,
 * and how the stored header is read. A second process holds the file where two openers compete;
 * headers are given as bytes, once as a record and once in an archive. Success is error code 0,
 * hence the many negated calls; the HRESULT behind a failure is asked of failedStatus afterwards.
 */
#include <signal.h>
#include <sys/wait.h>

#include "framework/files/memory_file.h"
#include "framework/objects/archive.h"
#include "framework/objects/record_stream.h"
#include "notes.h"
#include "platform/ole/stored_object.h"
#include "platform/window/message_box.h"
#include "platform/window/script.h"
#include "support/accidents.h"
#include "support/folder.h"

using namespace vr;
using namespace std::literals;

namespace {

class OtherProcess {  // has the file open for as long as this lives
 public:
  // Returns only when the child has the file open: the child then writes one byte, the terminating
  // zero of the empty string, and sleeps with its document alive. The parent closes its own
  // writing end first, so that a child that ends without opening makes the read return nothing
  // instead of blocking.
  OtherProcess(const std::string& path, QMDoc::OpenMode mode, bool privateCopy) {
    int ends[2];
    REQUIRE(pipe(ends) == 0);
    child_ = inChild([&] {
      auto notes = Notes::open(path, mode, privateCopy);
      if (notes && write(ends[1], "", 1) == 1) pause();
    });
    close(ends[1]);
    char opened;
    REQUIRE(read(ends[0], &opened, 1) == 1);
    close(ends[0]);
  }
  // The child sleeps in pause, so it has to be killed; waitpid collects it before the next case
  // begins.
  ~OtherProcess() {
    kill(child_, SIGKILL);
    waitpid(child_, nullptr, 0);
  }

 private:
  pid_t child_;
};

struct Archived : QMDoc {  // stores nothing but what the base does
  using QMDoc::QMDoc;
  void LoadContents(bool) override { LoadFromStorage(); }
  Kept<QMDoc> CreateSubdocumentObject(uint32_t number) override { return makeKept<Archived>(*this, number); }
};

}  // namespace

TEST_CASE("Two processes on one file") {
  using enum QMDoc::OpenMode;
  enum Result { Saves, ReadsOnly, Refused, CannotSave };
  constexpr bool kFile = false, kCopy = true;
  // What we may do while the other process has the file. ReadsOnly shows in IsReadOnly; CannotSave
  // is a document that does not call itself read-only and still fails to save in place. So
  // OpenLocked is refused against their OpenToEdit, but as a private copy it opens and ends in
  // CannotSave.
  const struct {
    QMDoc::OpenMode theirs;
    bool theirCopy;
    QMDoc::OpenMode ours;
    bool ourCopy;
    Result result;
  } cases[] = {
      {OpenToEdit, kFile, OpenToEdit, kFile, ReadsOnly},
      {OpenToEdit, kFile, OpenToRead, kFile, ReadsOnly},
      {OpenToEdit, kFile, OpenWithoutData, kFile, ReadsOnly},
      {OpenToEdit, kFile, OpenLocked, kFile, Refused},
      {OpenToEdit, kFile, OpenLocked, kCopy, CannotSave},
      {OpenLocked, kFile, OpenToEdit, kFile, ReadsOnly},
      {OpenLocked, kFile, OpenLocked, kFile, ReadsOnly},
      {OpenLocked, kCopy, OpenToEdit, kFile, Saves},
      {OpenToRead, kFile, OpenToEdit, kFile, Saves},
      {OpenToRead, kFile, OpenToRead, kCopy, Saves},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    TestFolder folder;
    const std::string path = folder / "a";
    REQUIRE(!Notes::sample("old")->DoSave(path, true));
    OtherProcess other(path, c.theirs, c.theirCopy);
    auto notes = Notes::open(path, c.ours, c.ourCopy);
    REQUIRE(!notes == (c.result == Refused));
    if (!notes) {
      CHECK(failedStatus() == STG_E_LOCKVIOLATION);
      continue;
    }
    CHECK(notes->describe() == sampleOf("old"));
    CHECK(notes->sub(1).loadedWithoutData == (c.ours == OpenWithoutData));
    CHECK(notes->IsReadOnly() == (c.result == ReadsOnly));
    notes->write("new");
    CHECK(!notes->DoFileSave() == (c.result == Saves));
    CHECK(!notes->SaveToPath(path) == (c.result == Saves));
    CHECK(describeFile(path) == sampleOf(c.result == Saves ? "new" : "old"));
    CHECK(!notes->DoSave(folder / "b", true));
    CHECK(describeFile(folder / "b") == sampleOf("new"));
  }
}

TEST_CASE("A private copy does not notice what becomes of its file") {
  TestFolder folder;
  REQUIRE(!Notes::sample("old")->DoSave(folder / "a", true));
  auto notes = Notes::open(folder / "a", QMDoc::OpenToRead, true);
  writeFile(folder / "a", "overwritten");
  CHECK(notes->describe() == sampleOf("old"));
}

TEST_CASE("A plain file opens as a stream, and changes only when it is saved") {
  TestFolder folder;
  writeFile(folder / "a", "plain");
  // The order matters: OpenLocked cannot save and leaves the text plain for the next round, while
  // the save after OpenToEdit turns the file into a storage.
  for (QMDoc::OpenMode mode : {QMDoc::OpenLocked, QMDoc::OpenToEdit}) {
    auto document = makeKept<QMDoc>();
    REQUIRE(!document->OpenDocumentFile(folder / "a", mode));
    CHECK(readStream(*document->rootStorage, "CONTENTS") == "plain");
    CHECK(readFile(folder / "a") == "plain");
    CHECK(!document->DoFileSave() == (mode == QMDoc::OpenToEdit));
  }
  CHECK(StgIsStorageFile(folder / "a") == S_OK);
}

TEST_CASE("A failed open leaves the file free, and tells the user") {
  TestFolder folder;
  {
    auto notes = Notes::sample("a");
    REQUIRE(!notes->DoSave(folder / "damaged", true));
    // Only the storage goes; the parent's contents are left as they were. Loading then fails on an
    // element not found, with the same status as for a missing file.
    REQUIRE(notes->rootStorage->DestroyElement("Subdocument 2") == S_OK);
    REQUIRE(notes->rootStorage->Commit() == S_OK);
  }
  for (std::string name : {"missing", "damaged"}) {
    auto notes = makeKept<Notes>();
    notes->showsFailures = true;
    DialogScript::answer("The path of " + name, IDOK);
    CHECK(notes->OpenDocumentFile(folder / name, QMDoc::OpenToEdit) == error::oleError);
    CHECK(failedStatus() == STG_E_FILENOTFOUND);
    CHECK(DialogScript::failures() == "");
    CHECK(!notes->rootStorage);
    // The document that failed still exists here; a save by another one to the same path shows
    // that it holds nothing.
    CHECK(!Notes::sample("b")->DoSave(folder / name, true));
  }
}

TEST_CASE("Subdocuments do not nest without end") {
  TestFolder folder;
  for (int depth : {32, 33}) {
    auto notes = Notes::sample("a");
    Notes* inner = notes.get();
    // Each round adds one level below the last. The save accepts both depths; it is the open that
    // refuses 33.
    for (int i = 0; i < depth; ++i) inner = &inner->addSub("a");
    REQUIRE(!notes->SaveToPath(folder / "a"));
    CHECK(bool(Notes::open(folder / "a")) == (depth == 32));
  }
}

TEST_CASE("The header as a record") {
  static constexpr auto kFields = "\x80\x25\x68\x58\x00\x05\x00\x29\x02\x00\x01\x00\x07"sv;
  auto record = [](std::string header, std::string_view last) {
    return header.append(kFields).append(last);
  };
  const struct {
    std::string bytes;
    ErrorCode code;
    bool savePreview;
  } cases[] = {
      {record("\x80\x00\x00\x0E"s, "\0"sv), 0, false},
      {record("\x80\x00\x00\x0D"s, ""), 0, true},  // an older writer's: the flag stays
      {record("\x80\x00\x00\x10"s, "\0??"sv), 0, false},
      {record("\xA0\x00\x07\x01\x00\x0E"s, "\0"sv), error::unsupportedVersion},
      {"\x00\x65"s, error::recordNotFound},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    QMMemFile file(c.bytes), written;
    QMTSLVStream in(&file, 0x700), out(&written, 0x700);
    auto document = makeKept<QMDoc>();
    // Set beforehand to tell a flag that was read from one that was absent: the first row clears
    // it, the shorter second row leaves it true.
    document->savePreview = true;
    REQUIRE(document->LoadTSLV(in) == c.code);
    if (c.code) continue;
    CHECK(document->modificationDate == DateTime{2451544, 5});
    CHECK(document->nextStreamId == 41);
    CHECK(document->FindSubdocument(7));
    CHECK(!document->FindSubdocument(2));
    CHECK(document->savePreview == c.savePreview);
    // With the flag equal in each row, the rows that loaded must write the bytes of the first: the
    // shorter record gains its last field, the longer one loses its extra bytes.
    document->savePreview = false;
    REQUIRE((!document->SaveTSLV(out) && !out.Flush()));
    CHECK(written.GetBytes() == cases[0].bytes);
  }
}

TEST_CASE("The header in an archive") {
  TestFolder folder;
  auto document = makeKept<Archived>();
  REQUIRE(document->OnNewDocument());
  REQUIRE(document->CreateSubdocument()->CreateSubdocument());
  document->modificationDate = {2451544, 5};
  REQUIRE(!document->DoSave(folder / "a", true));
  CHECK(readStream(*document->rootStorage, "Contents") ==
        "\x00\x05\x58\x68\x25\x00\x05\x00\x00\x00\x01\x00\x00\x00\x01\x00\x01\x00\x00\x00\x00\x00"s);

  document = makeKept<Archived>();
  REQUIRE(document->OnOpenDocument(folder / "a"));
  CHECK(document->modificationDate == DateTime{2451544, 5});
  CHECK(document->FindSubdocument(1)->FindSubdocument(1));

  // One above and one below the accepted version, with which the stream above begins, low byte
  // first: 0x0501 and 0x04FF around 0x0500. Twenty zeros fill the header up to the same 22 bytes,
  // so its length is not what fails.
  for (std::string version : {"\x01\x05", "\xFF\x04"}) {
    QMMemFile file(version + std::string(20, '\0'));
    QMArchive archive(file, CArchive::load);
    CHECK(guarded([&] { document->Serialize(archive); }) == error::unsupportedVersion);
  }
  ComPtr<IStorage> empty;
  REQUIRE(StgCreateInMemory(empty) == S_OK);
  // An empty storage opens without error and has a Contents stream afterwards.
  CHECK(!makeKept<Archived>()->OnOpenEmbedding(empty));
  CHECK(elementsOf(*empty) == "Contents");
}
