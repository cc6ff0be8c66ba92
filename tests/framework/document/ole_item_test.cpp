/*
 * Pictures, embedded objects and links are put into documents, saved, and looked at again after a
 * reopen. A picture is judged by drawing it and reading one colour back, the record of an item
 * byte by byte. Links get sources whose class, time or place changes between a save and an open,
 * and activation runs against a Counter whose disk can be made full. Answers to dialogs are queued
 * before the call that shows the dialog, since that call waits for them.
 */
#include "framework/document/ole_item.h"

#include <utime.h>

#include <filesystem>

#include "dialogs/other-programs.h"
#include "framework/files/memory_file.h"
#include "framework/objects/record_stream.h"
#include "notes.h"
#include "platform/com/class_factory.h"
#include "platform/window/message_box.h"
#include "platform/window/script.h"
#include "support/counter_program.h"
#include "support/folder.h"
#include "support/stage.h"

using namespace vr;
using namespace std::string_literals;

namespace {

// The colour is plain RGB; the opaque alpha byte is added here. The item belongs to the document
// passed in, but its caller has to put it into the pictures of a Notes.
QMOleItem* newPicture(QMDoc& document, uint32_t colour) {
  Bitmap bitmap(1, 1);
  bitmap.row(0)[0] = 0xFF000000 | colour;
  auto* item = new QMOleItem(document);
  REQUIRE(item->CreateStaticFromDib(bitmap));
  return item;
}

// Stretches the item over 4 by 4 pixels and takes one from the middle without its alpha byte, so
// the result compares directly with what newPicture was given.
uint32_t colourOf(COleClientItem* item) {
  auto surface = std::make_shared<Bitmap>(4, 4);
  {
    CDC dc = CDC::onBitmap(surface);
    CHECK(static_cast<QMOleItem*>(item)->Draw(dc, {0, 0, 4, 4}));
  }
  return surface->row(2)[2] & 0xFFFFFF;
}

// Declared before the documents and views of a test, so that it is destroyed after them and the
// class stays registered while a Counter may still be in use.
struct WithCounter {
  static constexpr ClassEntry kClasses[] = {creatable<Counter>("DocumentTest.Counter", kCounter)};
  WithCounter() { registerClasses(kClasses); }
  ~WithCounter() { revokeClasses(kClasses); }
};

// Window and view in one object: Activate takes it as the view, PreCloseFrame as the window that
// goes away.
struct ItemView : CWnd, QMView {
  bool allows = true;
  void OnUpdate(QMView*, int32_t, QMChangeData*) override {}
  bool Close() override { return true; }
  bool CanActivate(QMOleItem&) override { return allows; }
};

}  // namespace

TEST_CASE("Items go along with their document, also those that a save left out") {
  TestFolder folder;
  auto notes = Notes::sample("a");
  notes->pictures = {newPicture(*notes, 0xFF0000), newPicture(*notes, 0x00FF00)};
  notes->sub(1).pictures = {newPicture(notes->sub(1), 0x0000FF)};
  REQUIRE(!notes->SaveToPath(folder / "a"));

  notes = Notes::open(folder / "a", QMDoc::OpenToRead);  // they open for writing all the same
  REQUIRE(notes);
  QMOleItem* deleted = notes->pictures.back();  // an undo may bring it back
  notes->pictures.pop_back();
  // These two saves leave the deleted picture out, and the first also moves the document from a to
  // b. Its data must outlast both, or the third save could not write it.
  REQUIRE(!notes->DoSave(folder / "b", true));
  REQUIRE(!notes->DoFileSave());
  notes->pictures.push_back(deleted);
  REQUIRE(!notes->DoFileSave());

  notes = Notes::open(folder / "b");
  REQUIRE(notes->pictures.size() == 2);
  CHECK(colourOf(notes->pictures[0]) == 0xFF0000);
  CHECK(colourOf(notes->pictures[1]) == 0x00FF00);
  CHECK(colourOf(notes->sub(1).pictures.at(0)) == 0x0000FF);
  CHECK(notes->nextItemNumber == 3);
}

TEST_CASE("Items are stored in an archive of the whole document") {
  ComPtr<IStorage> storage;
  REQUIRE(StgCreateInMemory(storage) == S_OK);
  auto document = makeKept<QMDoc>();
  newPicture(*document, 0x123456);
  REQUIRE(!document->SaveEmbedding(*storage, false));
  document = makeKept<QMDoc>();
  document->rootStorage = storage;
  document->LoadFromStorage();
  CHECK(colourOf(document->items().at(0)) == 0x123456);
}

TEST_CASE("A host reads what it was given before it ends the save") {
  for (bool adopts : {false, true}) {
    ComPtr<IStorage> storage;
    REQUIRE(StgCreateInMemory(storage) == S_OK);
    auto notes = Notes::sample("a");
    notes->pictures = {newPicture(*notes, 0x123456)};
    notes->sub(1).pictures = {newPicture(notes->sub(1), 0x654321)};
    // Starts the save that SaveCompleted ends further down. In between, a second document opens
    // the same storage and must find the pictures at both levels.
    REQUIRE(!notes->SaveEmbedding(*storage, false));
    {
      auto other = makeKept<Notes>();
      REQUIRE(!other->OnOpenEmbedding(storage));
      CHECK(colourOf(other->pictures.at(0)) == 0x123456);
      CHECK(colourOf(other->sub(1).pictures.at(0)) == 0x654321);
    }
    REQUIRE(!notes->SaveCompleted(adopts ? storage : nullptr));
    // After an adoption the storage is the document's own, so the second save goes into the same
    // storage; without one it is still foreign, and the flag is false.
    REQUIRE(!notes->SaveEmbedding(*storage, adopts));
    CHECK(colourOf(notes->pictures[0]) == 0x123456);
  }
}

TEST_CASE("The record of an item") {
  auto notes = Notes::sample("a");
  notes->nextItemNumber = 7;
  QMOleItem* item = newPicture(*notes, 0x123456);
  item->AssignMoniker();
  QMMemFile file;
  QMTSLVStream out(&file, 0x700);
  REQUIRE((!out.BeginRecord(1, 0x700, 1) && !item->SaveToStream(out) && !out.EndRecord() && !out.Flush()));
  CHECK(file.GetBytes() == "\x40\x01\x0A\0\0\0\x07\0\x01\0\0\0\x01"s);
  // Only the item goes: the first two records below name number 7 again, so its storage has to be
  // there still. The Delete in the loop must leave it for the same reason.
  item->Delete(false);

  // The second record differs from the written one in a single byte, which turns moniker off. The
  // rows with an error leave moniker out, so false is expected of them.
  const struct {
    std::string bytes;
    ErrorCode code;
    bool moniker;
  } cases[] = {
      {file.GetBytes(), 0, true},
      {"\x40\x01\x0A\0\0\0\x07\0\0\0\0\0\x01"s, 0, false},
      {"\x40\x01\x0A\0\0\0\x08\0\0\0\0\0\x01"s, error::notSupported},  // no such storage
      {"\xC0\x01\0\0\0\x05\0\0\0\x07\0"s, error::readPastEndOfRecord},
  };
  for (auto& c : cases) {
    QMMemFile stored(c.bytes);
    QMTSLVStream in(&stored, 0x700);
    uint16_t tag, version;
    uint32_t length;
    REQUIRE(!in.ReadRecordHeader(tag, version, length));
    item = new QMOleItem(*notes);
    CHECK(item->LoadFromStream(in) == c.code);
    CHECK(item->GetRecord().moniker == c.moniker);
    item->Delete(false);
  }
}

// Creates a storage file with a class id and nothing else. An existing file is replaced, so a
// second call on the same path gives the source another class.
static void writeSourceOfClass(const std::string& path, const GUID& clsid) {
  ComPtr<IStorage> source;
  REQUIRE(StgCreateDocfile(path, STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE, source) == S_OK);
  REQUIRE(source->SetClass(clsid) == S_OK);
}

TEST_CASE("A link follows its source into another class") {
  TestFolder folder;
  auto notes = Notes::sample("a");
  auto* item = new QMOleItem(*notes);
  CHECK(item->CreateFromFile(folder / "sheet") == error::notSupported);
  CHECK(item->GetLinkSourceName() == "");
  writeSourceOfClass(folder / "sheet", GUID{"11111111-0000-0000-0000-000000000000"});
  REQUIRE(item->CreateLinkFromFile(folder / "sheet"));
  CHECK(item->GetLinkSourceName() == folder / "sheet");
  writeSourceOfClass(folder / "sheet", kCounter);
  CHECK(item->UpdateLink());
  CHECK(item->GetLink()->clsid == kCounter);
}

TEST_CASE("Automatic links are updated once") {
  TestFolder folder;
  writeFile(folder / "source", "text");
  auto notes = Notes::sample("a");
  auto* link = notes->sub(0).pictures.emplace_back(new QMOleItem(notes->sub(0)));
  REQUIRE((link->CreateLinkFromFile(folder / "source") && link->SetLinkUpdateOptions(OLEUPDATE_ALWAYS)));
  REQUIRE(!notes->SaveToPath(folder / "a"));
  // Sets the times of the file and leaves its text alone, so only the time can make the link look
  // outdated.
  auto changeSource = [&](time_t when) {
    const utimbuf times{when, when};
    REQUIRE(utime((folder / "source").c_str(), &times) == 0);
  };
  changeSource(1'000'000'000);
  notes = Notes::open(folder / "a");
  // The open has updated the link to the time 1,000,000,000. The source then moves to
  // 1,100,000,000, and showing the views must not update again, so the link ends up outdated.
  CHECK(notes->sub(0).pictures.at(0)->IsLinkUpToDate());
  changeSource(1'100'000'000);
  notes->OnShowViews(true);
  CHECK(!notes->sub(0).pictures.at(0)->IsLinkUpToDate());
}

TEST_CASE("When a document opens, a lost link is reported, and the next one follows its source") {
  TestFolder folder;
  auto notes = Notes::sample("a");
  for (auto* name : {"lost", "sheet"}) {
    writeSourceOfClass(folder / name, GUID{"11111111-0000-0000-0000-000000000000"});
    auto* link = notes->pictures.emplace_back(new QMOleItem(*notes));
    REQUIRE((link->CreateLinkFromFile(folder / name) && link->SetLinkUpdateOptions(OLEUPDATE_ALWAYS)));
  }
  REQUIRE(!notes->SaveToPath(folder / "a"));
  REQUIRE(remove((folder / "lost").c_str()) == 0);
  writeSourceOfClass(folder / "sheet", kCounter);
  auto waitForTheEnd = [](CDialog& dialog) {
    return pumpUntil([&] { return !dialog.IsWindowVisible(); });
  };
  DialogScript::answer("The link to " + folder / "lost" + " could not be updated.", IDOK);
  DialogScript(updateLinksDialog::kTemplate).step("wait for the end", waitForTheEnd).queue();
  notes = Notes::open(folder / "a");
  const auto links = std::span(notes->pictures).last(2);
  CHECK(links[0]->linkUnavailable);
  CHECK(!links[1]->linkUnavailable);
  CHECK(links[1]->GetLink()->clsid == kCounter);
  // The dialog ends by itself, and may do so before its script begins. The message box must come either way.
  const std::string failures = DialogScript::failures();
  CHECK_MESSAGE((failures.empty() || failures == "dialog 61850 never opened\n"), failures);
}

TEST_CASE("A document that moves together with a link's source finds it again, wherever it was saved before") {
  TestFolder folder;
  for (auto* name : {"reports/pictures", "elsewhere"}) std::filesystem::create_directories(folder / name);
  writeFile(folder / "reports/pictures/source", "text");
  auto notes = Notes::sample("a");
  auto* link = notes->sub(0).pictures.emplace_back(new QMOleItem(notes->sub(0)));
  REQUIRE(link->CreateLinkFromFile(folder / "reports/pictures/source"));
  // The second save must record the way to the source anew: seen from reports/a it is
  // pictures/source, which still holds when reports becomes moved.
  for (auto* name : {"elsewhere/a", "reports/a"}) REQUIRE(!notes->SaveToPath(folder / name));
  notes = nullptr;
  std::filesystem::rename(folder / "reports", folder / "moved");
  notes = Notes::open(folder / "moved/a");
  CHECK(notes->sub(0).pictures.at(0)->IsLinkUpToDate());
  REQUIRE(!notes->SaveToPath(folder / "elsewhere/b"));
  notes = Notes::open(folder / "elsewhere/b");
  CHECK(notes->sub(0).pictures.at(0)->GetLinkSourceName() == folder / "moved/pictures/source");
}

TEST_CASE("One item is active in a view; one that stays open inside it is hidden afterwards") {
  WithCounter registered;
  ItemView view, other;
  auto notes = Notes::sample("a");
  QMOleItem* items[3];
  for (auto& item : items) REQUIRE((item = new QMOleItem(*notes))->CreateNewItem(kCounter));
  REQUIRE(items[0]->Activate(OLEIVERB_PRIMARY, &view));
  ComPtr<Counter> program(static_cast<Counter*>(items[0]->GetServer()));
  program->miscStatus = OLEMISC_INSIDEOUT;
  REQUIRE(items[1]->Activate(OLEIVERB_PRIMARY, &other));
  CHECK(items[0]->IsActive());
  view.allows = false;
  CHECK(!items[2]->Activate(OLEIVERB_PRIMARY, &view));
  view.allows = true;
  // The program of the first item cannot save now. Activating the third item still succeeds, but
  // the first is left active with its changes until the next activation tries again.
  program->isDiskFull = true;
  REQUIRE(items[2]->Activate(OLEIVERB_PRIMARY, &view));
  CHECK((items[0]->IsActive() && program->dirty));  // What cannot be saved is not lost.
  program->isDiskFull = false;
  REQUIRE(items[2]->Activate(OLEIVERB_PRIMARY, &view));
  CHECK(!items[0]->IsActive());
  CHECK(!program->dirty);
  // One hide for two attempts: the one that met the full disk did not send it.
  CHECK(program->verbs == std::vector<int32_t>{OLEIVERB_PRIMARY, OLEIVERB_HIDE});

  ComPtr<Counter> unsaved(static_cast<Counter*>(items[1]->GetServer()));
  unsaved->isDiskFull = true;
  // Closing the window takes the view from the item even though its program cannot save; the
  // program stays running with its changes.
  notes->PreCloseFrame(other);
  CHECK((!items[1]->IsActive() && !items[1]->GetView()));
  CHECK((items[1]->GetServer() && unsaved->dirty));
  unsaved->isDiskFull = false;
  notes->SetModified(false);  // but a program has changes
  DialogScript::answer("save the changes to Untitled?", IDCANCEL);
  CHECK(!notes->SaveModified());
  DialogScript::answer("The object could not be activated.", IDOK);
  CHECK(!newPicture(*notes, 0)->Activate(OLEIVERB_PRIMARY, &view));
  CHECK(DialogScript::failures() == "");
}
