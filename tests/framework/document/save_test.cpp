/*
 * Documents are saved to files and into a host's storage, and each test then asks three things:
 * what the files hold, which storage the document reads from, and whether it still counts as
 * modified. A save either is adopted, and the document goes on in what was written, or is
 * reverted, and it stays where it was; the string heard records which. Failures are provoked by
 * callbacks during the writing, by a full disk and by killing the process, and must leave the
 * earlier contents whole.
 */
#include <signal.h>
#include <sys/stat.h>
#include <sys/wait.h>

#include "notes.h"
#include "platform/ole/stored_object.h"
#include "platform/window/message_box.h"
#include "platform/window/script.h"
#include "platform/window/standard_dialogs.h"
#include "support/accidents.h"
#include "support/folder.h"
#include "text_ids.h"

using namespace vr;

TEST_CASE("A document with subdocuments, numbered streams and a summary comes back equal") {
  TestFolder folder;
  auto notes = Notes::sample("Größe");
  notes->sub(0).text = "first";
  notes->GetSummaryInfo()->SetComments("Σχόλια");
  notes->modificationDate = {2451544, 40000};
  notes->sub(1).modificationDate = {2451000, 1};
  notes->SetSavePreview(true);
  REQUIRE(!notes->DoSave(folder / "a.rpt", true));
  CHECK(notes->GetTitle() == "a.rpt");
  // A subdocument, however deep, answers with the path of the file that the whole document lives
  // in.
  CHECK(notes->sub(1).sub(0).GetPathName() == folder / "a.rpt");
  CHECK(!notes->IsModified());
  CHECK(!notes->sub(1).sub(0).IsModified());

  auto again = Notes::open(folder / "a.rpt");
  REQUIRE(again);
  CHECK(again->nextStreamId == 2);  // above the stream, whose id was drawn after the header was written
  CHECK(again->describe() == "Größe[1:first 2:Größe[1:Größe]]");
  CHECK(again->GetSummaryComments() == "Σχόλια");
  CHECK(again->GetSummaryInfo()->GetRevision() == "1");
  CHECK(again->modificationDate == DateTime{2451544, 40000});
  CHECK(again->sub(1).modificationDate == DateTime{2451000, 1});
  CHECK(again->savePreview);
  CHECK(!again->IsModified());
  CHECK(elementsOf(*again->rootStorage) ==
        "\5SummaryInformation|Contents|Lines 1l|Subdocument 1|Subdocument 2");
  CHECK(elementsOf(*again->sub(1).rootStorage) == "Contents|Lines 1l|Subdocument 1");
  CHECK(again->addSub("more").GetSubdocumentNumber() == 3);
}

TEST_CASE("Where a document lives after a save") {
  enum How { ToPath, Move, Copy };
  // For each way of saving: the file the document belongs to afterwards, what a and b then
  // contain, and what it heard. A copy to b leaves the document in a, with the old text in its
  // storage and its changes unsaved. A copy to a, its own file, is adopted all the same.
  const struct {
    How how;
    const char *target, *livesIn, *a, *b, *heard;
  } cases[] = {
      {Move, "a", "a", "new", "other", "begin adopted "},
      {Move, "b", "b", "old", "new", "begin adopted "},
      {Move, "c", "c", "old", "other", "begin adopted "},
      {Move, "A", "A", "old", "other", "begin adopted "},  // letter case counts here
      {Copy, "b", "a", "old", "new", "begin reverted "},
      {Copy, "a", "a", "new", "other", "begin adopted "},
      {ToPath, "a", "a", "new", "other", "begin adopted "},
      {ToPath, "link", "link", "new", "other", "begin adopted "},
      {ToPath, "b", "a", "old", "new", "begin reverted "},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    TestFolder folder;
    REQUIRE(!Notes::sample("old")->DoSave(folder / "a", true));
    REQUIRE(!Notes::sample("other")->DoSave(folder / "b", true));
    // This link leads to a, so a save to it must renew a and not put a file in the link's place.
    // The document then goes by the link's path.
    REQUIRE(symlink("a", (folder / "link").c_str()) == 0);
    auto notes = Notes::open(folder / "a", QMDoc::OpenToEdit);
    notes->write("new");
    std::string target = folder / c.target;
    CHECK(!(c.how == ToPath ? notes->SaveToPath(target) : notes->DoSave(target, c.how == Move)));

    const bool adopted = c.heard == std::string("begin adopted ");
    CHECK(notes->heard == c.heard);
    CHECK(notes->sub(0).heard == "");
    CHECK(notes->GetPathName() == folder / c.livesIn);
    CHECK(notes->IsModified() == !adopted);
    CHECK(notes->storedText() == (adopted ? "new" : "old"));
    CHECK(notes->sub(1).sub(0).storedText() == (adopted ? "new" : "old"));
    CHECK(describeFile(target) == sampleOf("new"));
    CHECK(describeFile(folder / "a") == sampleOf(c.a));
    CHECK(describeFile(folder / "b") == sampleOf(c.b));
    // When the document lives in the link, a is the same file and so opens read-only here; when it
    // lives in c or A, neither a nor b is held.
    for (const char* name : {"a", "b"})  // it holds its own file and no other
      CHECK(Notes::open(folder / name, QMDoc::OpenToEdit)->IsReadOnly() ==
            sameFile(folder / name, folder / c.livesIn));
  }
}

TEST_CASE("A save keeps the file's rights and the properties of other programs, and drops what is dead") {
  TestFolder folder;
  REQUIRE(!Notes::sample("old")->DoSave(folder / "a", true));
  REQUIRE(chmod((folder / "a").c_str(), 0640) == 0);
  auto notes = Notes::open(folder / "a", QMDoc::OpenToEdit);
  // Two streams the document did not write: the save keeps the property set of another program and
  // drops the left-over numbered stream.
  REQUIRE(writeStream(*notes->rootStorage, "\5DocumentSummaryInformation", "theirs") == S_OK);
  REQUIRE(writeStream(*notes->rootStorage, "Left over 9l", "dead") == S_OK);
  REQUIRE(notes->CloseSubdocument(notes->sub(0)));
  // Saving from a subdocument saves the whole document. This one is now at index 0 but keeps its
  // number 2 in the file.
  REQUIRE(!notes->sub(0).OnFileSave());

  auto again = Notes::open(folder / "a");
  CHECK(elementsOf(*again->rootStorage) ==
        "\5DocumentSummaryInformation|\5SummaryInformation|Contents|Lines 1l|Subdocument 2");
  CHECK(readStream(*again->rootStorage, "\5DocumentSummaryInformation") == "theirs");
  struct stat status;
  REQUIRE(stat((folder / "a").c_str(), &status) == 0);
  CHECK((status.st_mode & 0777) == 0640);
}

TEST_CASE("A failed save changes neither a file nor the document, and tells why") {
  for (const char* target : {"a", "b", "new"}) {
    CAPTURE(target);
    TestFolder folder;
    REQUIRE(!Notes::sample("old")->DoSave(folder / "a", true));
    REQUIRE(!Notes::sample("other")->DoSave(folder / "b", true));
    auto notes = Notes::open(folder / "a", QMDoc::OpenToEdit);
    notes->write("new");
    // Fails in the middle of the save, when the first subdocument has already been written and has
    // to be taken back.
    notes->sub(1).afterWriting = [] {
      QMThrowError(QMSetError(error::hardwareError));
    };
    CHECK(notes->DoSave(folder / target, true) == error::hardwareError);
    CHECK(notes->heard == "begin reverted not-saved ");
    CHECK(notes->SaveToPath(folder / target) == error::fileInUse);
    CHECK(QMGetCurrentError()->GetRootCode() == error::hardwareError);

    CHECK(notes->GetPathName() == folder / "a");
    CHECK(notes->sub(0).IsModified());
    CHECK(notes->sub(0).storedText() == "old");  // although it had been written
    CHECK(describeFile(folder / "a") == sampleOf("old"));
    CHECK(describeFile(folder / "b") == sampleOf("other"));
    // The listing includes hidden names, so a temporary file left behind would show, and so would
    // a target that was only begun.
    CHECK(outputOf({"ls", "-A", folder.path}) == "a\nb\n");
  }
}

TEST_CASE("Saves that are refused") {
  TestFolder folder;
  auto notes = Notes::sample("a"), other = Notes::sample("b");
  CHECK(notes->DoFileSave() == error::notSupported);  // it has no file yet, and nobody is asked
  REQUIRE(!notes->DoSave(folder / "a", true));
  REQUIRE(!other->DoSave(folder / "b", true));
  CHECK(notes->DoSave(folder / "b", true) == error::oleError);
  CHECK(failedStatus() == STG_E_LOCKVIOLATION);
  CHECK(notes->sub(1).SaveToPath(folder / "a") == error::fileInUse);  // it would replace the whole
  // Runs while the save is under way, which the subdocuments count as theirs too. Closing has no
  // effect then, and a nested save is turned down; the outer one still succeeds.
  notes->afterWriting = [&] {
    CHECK(notes->sub(0).IsSaving());
    notes->OnCloseDocument();
    CHECK(notes->SaveToPath(folder / "c") == error::fileInUse);
  };
  CHECK(!notes->DoFileSave());
  CHECK(!notes->IsSaving());
  CHECK(describeFile(folder / "a") == sampleOf("a"));
  CHECK(describeFile(folder / "b") == sampleOf("b"));

  // A subdocument may go to a file of its own, where it becomes the root with what is below it.
  CHECK(!notes->sub(1).SaveToPath(folder / "part"));
  CHECK(describeFile(folder / "part") == "a(title: )[1:a]");
}

TEST_CASE(
    "Who opened a file that others had open saves it once they have closed it, but not over their changes") {
  for (const bool theySave : {false, true}) {
    CAPTURE(theySave);
    const TestFolder folder;
    const std::string path = folder / "a";
    REQUIRE(!Notes::sample("old")->DoSave(path, true));
    // The first to open holds the file for editing, so notes gets it read-only. Its later save
    // needs two things: the file free again, and unchanged since notes opened it.
    auto others = Notes::open(path, QMDoc::OpenToEdit), notes = Notes::open(path, QMDoc::OpenToEdit);
    notes->write("new");
    CHECK(notes->SaveToPath(path) == error::fileInUse);
    others->write("theirs");
    if (theySave) REQUIRE(!others->SaveToPath(path));
    others = nullptr;
    CHECK(!notes->SaveToPath(path) == !theySave);
    CHECK(describeFile(path) == sampleOf(theySave ? "theirs" : "new"));
    // A save that succeeded has also taken hold of the file, so the next opener is read-only; a
    // refused one has not, and is refused again below.
    CHECK(Notes::open(path, QMDoc::OpenToEdit)->IsReadOnly() == !theySave);
    notes->write("newer");
    CHECK(!notes->SaveToPath(path) == !theySave);
  }
}

TEST_CASE("A process is killed 1,000 times while it saves") {
  const TestFolder all("/dev/shm");  // only processes die here, and disks wait at each rename
  const WithoutSync quick;
  CHECK(Killing::everywhere(all.path, [](Killing& killing, const std::string& folder) {
    const std::string paths[] = {folder + "a", folder + "b"};
    for (auto& path : paths) Killing::need(!Notes::sample("0")->DoSave(path, true), "no sample");
    for (int last = 0; killing.goesOn();) {
      const std::string& target = paths[killing.number() % 2];  // in place, and over another report
      killing.kill(std::chrono::microseconds(1500), [&](auto ready) {
        auto notes = Notes::open(paths[0], QMDoc::OpenToEdit);
        for (int number = last + 1; notes; ++number) {
          notes->write(std::to_string(number));
          if (notes->SaveToPath(target)) return;
          // Reports that last + 1 is stored; the check after the kill relies on it when it demands
          // a number above last.
          if (number == last + 1) ready();
        }
      });
      const std::string found = describeFile(target);
      const int number = atoi(found.c_str());
      // The whole description is compared, so a tree in which only some documents have the new
      // number fails. A file that does not open gives "none", which atoi reads as 0 and this
      // comparison rejects.
      Killing::need(found == sampleOf(std::to_string(number)), found);
      Killing::need(number > last, "the save that was finished is lost");
      last = number;
    }
  }));
}

TEST_CASE("Each write, sync and rename of a save meets a full disk once") {
  for (const char* target : {"a", "b", "new"}) {
    int failures = 0;
    // The number of calls allowed before the disk is full grows by one each round, until a save
    // gets through without using them up. The failure thus moves step by step through the whole
    // save.
    for (bool spared = false; !spared; ++failures) {
      CAPTURE(target);
      CAPTURE(failures);
      TestFolder folder;
      WithoutSync quick;
      for (const char* name : {"a", "b"}) REQUIRE(!Notes::sample("old")->DoSave(folder / name, true));
      const std::string before = describeFile(folder / target);
      auto notes = Notes::open(folder / "a", QMDoc::OpenToEdit);
      notes->write("new");
      notes->GetSummaryInfo()->SetThumbnail(std::string(9000, 'p'));
      ErrorCode e;
      {
        // The shortage lasts for this block only, so the checks and the second save below have
        // room again; callsLeft is read while it still holds.
        FullDisk disk(failures);
        e = notes->DoSave(folder / target, true);
        spared = callsLeft >= 0;
      }
      if (e) CHECK((e == error::diskFull || failedStatus() == STG_E_MEDIUMFULL));
      CHECK(describeFile(folder / target) == (e ? before : sampleOf("new")));
      CHECK(notes->sub(1).sub(0).storedText() == (e ? "old" : "new"));
      CHECK(notes->IsModified() == bool(e));

      CHECK(!notes->DoSave(folder / target, true));  // there is room again
      CHECK(describeFile(folder / target) == sampleOf("new"));
      CHECK(outputOf({"ls", "-A", folder.path}) == (before == "none" ? "a\nb\nnew\n" : "a\nb\n"));
    }
    // Guards the test itself: a save that met no failure would end the loop after one round.
    CHECK(failures > 5);
  }
}

TEST_CASE("A host's save ends when the host completes it") {
  enum Then { Stays, TakesIt, MovesIt };
  // A null given to SaveCompleted does not decide alone. After a save into the storage that the
  // document was loaded from, the result is adopted even so; after one into another storage, the
  // document goes back to the first, with the old text and still modified.
  const struct {
    bool sameAsLoad;
    Then then;
    const char *end, *stored;
  } cases[] = {
      {true, Stays, "adopted ", "new"},    {true, MovesIt, "adopted ", "new"},
      {false, Stays, "reverted ", "old"},  {false, TakesIt, "adopted ", "new"},
      {false, MovesIt, "adopted ", "new"},
  };
  for (auto& c : cases) {
    CAPTURE(&c - cases);
    ComPtr<IStorage> first, second, third;
    for (auto* storage : {&first, &second, &third}) REQUIRE(StgCreateInMemory(*storage) == S_OK);
    REQUIRE(!Notes::sample("old")->SaveEmbedding(*first, false));
    auto notes = makeKept<Notes>();
    REQUIRE(!notes->OnOpenEmbedding(first));
    CHECK(notes->IsEmbedded());
    notes->write("new");

    ComPtr<IStorage> written = c.sameAsLoad ? first : second;
    REQUIRE(!notes->SaveEmbedding(*written, c.sameAsLoad));
    CHECK(notes->heard == "begin ");
    CHECK(notes->IsModified() == !c.sameAsLoad);
    if (c.then == MovesIt) {
      // The storage is about to be copied elsewhere, so the document lets go of it first and gets
      // the copy through SaveCompleted.
      notes->ReleaseStorage();
      REQUIRE(written->CopyTo(*third) == S_OK);
    }
    REQUIRE(!notes->SaveCompleted(c.then == Stays ? nullptr : c.then == TakesIt ? written : third));
    CHECK(notes->heard == std::string("begin ") + c.end);
    CHECK(notes->storedText() == c.stored);
    CHECK(notes->sub(1).sub(0).storedText() == c.stored);
    CHECK(notes->IsModified() == (c.stored == std::string("old")));
  }
}

TEST_CASE("A new document in a host's storage; a subdocument from a file leaves that file alone") {
  TestFolder folder;
  REQUIRE(!Notes::sample("import")->DoSave(folder / "a", true));
  ComPtr<IStorage> storage;
  REQUIRE(StgCreateInMemory(storage) == S_OK);
  auto notes = makeKept<Notes>();
  REQUIRE(!notes->OnNewEmbedding(storage));
  CHECK(notes->IsModified());
  // Loads the file into a subdocument, which keeps no tie to it: later saves go to the host's
  // storage, and the file still has its text at the end.
  REQUIRE(notes->addSub("").OnOpenDocument(folder / "a"));
  CHECK(notes->IsModified());
  notes->write("mine");
  REQUIRE(!notes->SaveEmbedding(*storage, true));
  // Without SaveCompleted in between, the second save ends the first as adopted, hence the order
  // of what was heard.
  REQUIRE(!notes->SaveEmbedding(*storage, true));  // a host that forgets to complete
  CHECK(notes->heard == "begin adopted begin ");
  notes = makeKept<Notes>();
  REQUIRE(!notes->OnOpenEmbedding(storage));
  CHECK(notes->describe() == "mine[1:" + sampleOf("mine") + "]");
  CHECK(describeFile(folder / "a") == sampleOf("import"));
}

TEST_CASE("A temporary copy goes when its document moves or closes") {
  TestFolder folder;
  for (bool moves : {true, false}) {
    auto notes = Notes::sample("a");
    REQUIRE(!notes->DoSave(folder / "~copy", true));
    // The document lives in ~copy but goes by another name, so a plain save is refused. A copy
    // leaves the temporary file in place; a move or a close deletes it.
    notes->SetSubstituteName("/far/away/Sales.rpt");
    CHECK(notes->GetDefaultSaveName(true) == "Sales.rpt");
    CHECK(notes->DoFileSave() == error::notSupported);
    REQUIRE(!notes->DoSave(folder / "copy", false));
    CHECK(fileExists(folder / "~copy"));
    if (moves)
      REQUIRE(!notes->DoSave(folder / "Sales.rpt", true));
    else
      notes->OnCloseDocument();
    CHECK(notes->HasSubstituteName() == !moves);
    CHECK(!fileExists(folder / "~copy"));
  }
}

TEST_CASE("Names that are proposed for a save") {
  // The default name stops at a colon or question mark. The prompted one also stops at a space and
  // is cut to eight bytes of UTF-8: "Maßgrö" has six letters, but ß and ö take two bytes each, and
  // "Jahresgr" has eight already.
  const struct {
    const char *title, *byDefault, *prompted;
  } cases[] = {
      {"Sales", "Sales.rpt", "Sales.rpt"},
      {"Sales 2000: north", "Sales 2000.rpt", "Sales.rpt"},
      {"Quarterly?", "Quarterly.rpt", "Quarterl.rpt"},
      {"Jahresgröße", "Jahresgröße.rpt", "Jahresgr.rpt"},
      {"Maßgröße", "Maßgröße.rpt", "Maßgrö.rpt"},
      {"Why?", "Why.rpt", "Why.rpt"},  // With the question mark it would be a pattern.
  };
  for (auto& c : cases) {
    auto notes = makeKept<Notes>();
    notes->SetTitle(c.title);
    CHECK(notes->GetDefaultSaveName(true) == c.byDefault);
    CHECK(notes->GetDefaultSaveName(false) == "");
    std::string shown;
    DialogScript(kFileDialog)
        .expect([&](CDialog& d) {
          shown = d.GetDlgItem(fileDialog::kName)->GetWindowText();
          return true;
        })
        .press(IDCANCEL)
        .queue();
    CHECK(notes->PromptForSaveName({}, textId::saveAs) == "");
    CHECK(shown == c.prompted);
    CHECK(DialogScript::failures() == "");
  }
}

TEST_CASE("Closing a changed document asks whether to save it") {
  const struct {
    bool changed, asks;
    int answer;  // 0: no question
    bool closes;
    const char* stored;
  } cases[] = {
      {false, true, 0, true, "old"},   {true, false, 0, true, "old"},        {true, true, IDYES, true, "new"},
      {true, true, IDNO, true, "old"}, {true, true, IDCANCEL, false, "old"},
  };
  for (auto& c : cases) {
    TestFolder folder;
    auto notes = Notes::sample("old");
    REQUIRE(!notes->DoSave(folder / "a.rpt", true));
    if (c.changed) notes->write("new");
    notes->SetModified(false);  // its subdocuments still know
    notes->askToSave = c.asks;
    if (c.answer) DialogScript::answer("save the changes to a.rpt?", c.answer);
    // Closing from a subdocument concerns the whole document: the question names its file, and Yes
    // saves the tree.
    notes->sub(0).OnFileClose();
    CHECK(DialogScript::failures() == "");
    CHECK(!notes->rootStorage == c.closes);
    CHECK(describeFile(folder / "a.rpt") == sampleOf(c.stored));
  }
}

TEST_CASE("What the user is told about a failed save") {
  const struct {
    HRESULT status;
    ErrorCode code;
    const char* text;  // null: nothing
  } cases[] = {
      {STG_E_PATHNOTFOUND, 0, "The path of a.rpt is not valid."},
      {STG_E_MEDIUMFULL, 0, "not enough room on the disk to save a.rpt"},
      {STG_E_SHAREVIOLATION, 0, "a.rpt could not be saved because access was denied"},
      {STG_E_WRITEFAULT, 0, "a.rpt could not be written"},
      {STG_E_REVERTED, 0, "OLE Error 0x80030102"},
      {S_OK, error::diskFull, "not enough room on the disk to save a.rpt"},
      {S_OK, error::unsupportedVersion, "The file a.rpt could not be saved."},
      {S_OK, error::userCancelled, nullptr},
  };
  TestFolder folder;
  for (auto& c : cases) {
    auto notes = Notes::sample("a");
    notes->showsFailures = true;
    notes->afterWriting = [&] {
      // Goes on to the next line when the code is 0, and the status is thrown there. With another
      // code it throws itself, and the S_OK in that row is not used.
      QMThrowError(QMSetError(c.code));
      throw COleException(c.status);
    };
    // Without a text nothing is queued: a cancelled save must end without a message.
    if (c.text) DialogScript::answer(c.text, IDOK);
    CHECK(notes->DoSave(folder / "a.rpt", true) == (c.code ? c.code : error::oleError));
    CHECK(DialogScript::failures() == "");
  }
}
