/*
 * Checks the storage calls on small trees in memory and in files of a test folder, mostly by
 * comparing the text that contents or contentsOf gives. contents looks through an open storage
 * while contentsOf opens the file anew, so together they tell pending changes from committed ones.
 * Much depends on lifetimes: letting go of a storage ends what is open below it, drops what a
 * transacted one had not committed and allows the element to be opened again. That is why many
 * cases set a variable to null before the next step.
 */
#include <stdexcept>
#include <thread>

#include "contents.h"
#include "support/folder.h"

using namespace vr;

namespace {

ComPtr<IStorage> inMemory() {
  ComPtr<IStorage> root;
  expect(StgCreateInMemory(root));
  return root;
}

}  // namespace

TEST_CASE("names") {
  // The order of the rows counts, because the names they create stay in the one root: CONTENTS
  // fails only because Contents came before it. A name may have 31 letters, and the two long rows
  // have 31 and 32.
  struct {
    const char* name;
    HRESULT status;
  } rows[] = {
      {"Contents", S_OK},
      {"CONTENTS", STG_E_FILEALREADYEXISTS},  // letter case does not count
      {"ΠΑΡΑΓΓΕΛΙΕΣ", S_OK},
      {"παραγγελιες", STG_E_FILEALREADYEXISTS},
      {"\005SummaryInformation", S_OK},
      {"A name of just thirty-one lette", S_OK},
      {"A name of exactly thirty-two let", STG_E_INVALIDNAME},
      {"", STG_E_INVALIDNAME},
      {"a/b", STG_E_INVALIDNAME},
      {"a\\b", STG_E_INVALIDNAME},
      {"a:b", STG_E_INVALIDNAME},
      {"a!b", STG_E_INVALIDNAME},
  };
  auto root = inMemory();
  for (auto& row : rows) {
    // Declared within the loop, so each new element is closed again before the next row.
    ComPtr<IStream> stream;
    CAPTURE(row.name);
    CHECK(root->CreateStream(row.name, kReadWrite, stream) == row.status);
  }
  ComPtr<IStream> stream;
  CHECK(root->OpenStream("contents", kReadWrite, stream) == S_OK);
  CHECK(root->OpenStream("Missing", kReadWrite, stream) == STG_E_FILENOTFOUND);
  // A forbidden name is reported as such, and not as an element that was not found.
  CHECK(root->OpenStream("a/b", kReadWrite, stream) == STG_E_INVALIDNAME);
}

TEST_CASE("a stream reads, writes, seeks and grows like a file") {
  // The same steps must give the same results for a stream within a storage and for one that
  // stands alone.
  for (bool inStorage : {true, false}) {
    CAPTURE(inStorage);
    auto root = inMemory();
    ComPtr<IStream> s = CreateStreamInMemory(), clone;
    if (inStorage) expect(root->CreateStream("s", kReadWrite, s));
    uint64_t at = 0;
    uint32_t got = 0;
    char bytes[8] = {};
    CHECK(s->Write("0123456789", 10) == S_OK);
    // 3 before the end of 10 bytes is position 7.
    CHECK(s->Seek(-3, STREAM_SEEK_END, &at) == S_OK);
    CHECK(at == 7);
    CHECK(s->Read(bytes, 8, &got) == S_OK);  // a short read succeeds
    CHECK(std::string(bytes, got) == "789");
    CHECK(s->Read(bytes, 8, &got) == S_OK);
    CHECK(got == 0);
    // From position 10 this would lead to -1. A refused seek leaves the position where it was, as
    // the clone shows below by starting at 10.
    CHECK(s->Seek(-11, STREAM_SEEK_CUR) == STG_E_INVALIDFUNCTION);
    // 0, 1 and 2 are the origins there are, so 3 is refused.
    CHECK(s->Seek(0, 3) == STG_E_INVALIDFUNCTION);

    CHECK(s->Clone(clone) == S_OK);
    CHECK(s->Seek(2, STREAM_SEEK_SET) == S_OK);
    CHECK(s->Write("AB", 2) == S_OK);
    CHECK(clone->Seek(0, STREAM_SEEK_CUR, &at) == S_OK);
    CHECK(at == 10);  // a clone has its own position
    CHECK(clone->Seek(1, STREAM_SEEK_SET) == S_OK);
    CHECK(clone->Read(bytes, 4, &got) == S_OK);
    // The data is now 01AB456789, and four bytes from position 1 are 1AB4.
    CHECK(std::string(bytes, got) == "1AB4");  // over the same data

    CHECK(s->SetSize(3) == S_OK);
    // Two bytes beyond the end; the seek succeeds, and the write then fills the gap.
    CHECK(s->Seek(5, STREAM_SEEK_SET) == S_OK);
    CHECK(s->Write("x", 1) == S_OK);
    CHECK(clone->Seek(0, STREAM_SEEK_SET) == S_OK);
    CHECK(clone->Read(bytes, 8, &got) == S_OK);
    CHECK(std::string(bytes, got) == std::string("01A\0\0x", 6));  // zeros in between

    uint64_t read = 0, written = 0;
    CHECK(s->Seek(1, STREAM_SEEK_SET) == S_OK);
    // The clone stands at the end, position 6, after its last read. The copy takes the 5 bytes
    // from 1 to 6; if it looked for the end again as it went, it would chase the bytes it had just
    // added.
    CHECK(s->CopyTo(*clone, UINT64_MAX, &read, &written) == S_OK);  // onto its own end: just what was there
    CHECK(read == 5);
    CHECK(written == 5);
    // A size that cannot be had is answered with a status.
    CHECK(s->SetSize(uint64_t(1) << 60) == STG_E_MEDIUMFULL);
  }
}

// Everything that can happen to a stream's bytes, against a plain string.
TEST_CASE("a stream holds what was written, through commits, reverts and copies") {
  TestFolder files;
  WithoutSync quick;
  // The seed is fixed, so a step that fails will fail again at the same number.
  uint32_t seed = 1;
  auto random = [&](uint32_t below) {
    // Takes the upper 16 bits of the seed as a fraction of 65536 and scales it, so the result is
    // always less than the bound: 32768 with a bound of 12 gives 6.
    return (seed = seed * 1664525 + 1013904223) / 65536 * uint64_t(below) >> 16;
  };
  auto root = createFile(files / "a", kEdit);
  // expected follows the open stream and committed the last commit. Both begin empty, as the
  // stream does at the commit below.
  std::string expected, committed;
  put(*root, "s", "");
  expect(root->Commit());
  ComPtr<IStream> stream;
  expect(root->OpenStream("s", kReadWrite, stream));
  for (int step = 0; step < 3000; ++step) {
    // mostly near the sizes at which the bytes move: 4096 and 65536
    size_t at = std::min<size_t>(
        random(2) ? 4096 * random(3) + random(100) : 65536 * random(3) + random(5000), 150000);
    // Four of the twelve numbers have a case of their own; the other eight write.
    switch (random(12)) {
      case 0:
        expect(stream->SetSize(at));
        // Both sides fill new bytes with zeros, so growing needs no special care.
        expected.resize(at);
        break;
      case 1:
        expect(root->Commit());
        committed = expected;
        break;
      case 2:
        expect(root->Revert());
        // Revert cuts off the stream that was open, so it must be opened again before the next
        // step.
        CHECK(stream->Write("x", 1) == STG_E_REVERTED);
        expect(root->OpenStream("s", kReadWrite, stream));
        expected = committed;
        break;
      case 3: {  // the copy keeps the bytes of now
        // The last argument asks for a copy, which is allowed although the stream is open.
        expect(root->MoveElementTo("s", *root, "copy", true));
        std::string now = expected;
        expect(stream->Seek(0, STREAM_SEEK_SET));
        expect(stream->Write("changed", 7));
        // replace stops at the end of a shorter string and then grows it, as the write does with
        // the stream: abc becomes changed.
        expected.replace(0, 7, "changed");
        REQUIRE(get(*root, "copy") == now);
        // Frees the name, so that the next copy does not meet an element that exists.
        expect(root->DestroyElement("copy"));
        break;
      }
      default: {
        // Two draws in three give a short block of less than 300 bytes, the others a long one that
        // can cross several borders at once.
        std::string bytes(random(3) ? random(300) : random(70000), char('a' + random(26)));
        expect(stream->Seek(int64_t(at), STREAM_SEEK_SET));
        expect(stream->Write(bytes.data(), uint32_t(bytes.size())));
        // Writing nothing beyond the end does not make the stream grow, so the string must stay as
        // it is too.
        if (bytes.empty()) break;
        // replace throws when it starts beyond the end, so the string grows first; the gap becomes
        // zeros, as in the stream.
        if (expected.size() < at + bytes.size()) expected.resize(at + bytes.size());
        expected.replace(at, bytes.size(), bytes);
      }
    }
    // One byte more than expected, so that a stream that is too long is noticed and not just cut.
    std::string found(expected.size() + 1, 0);
    uint32_t got = 0;
    expect(stream->Seek(0, STREAM_SEEK_SET));
    expect(stream->Read(found.data(), uint32_t(found.size()), &got));
    found.resize(got);
    CAPTURE(step);
    REQUIRE(found == expected);
  }
  expect(root->Commit());
  // Opens the file a second time while the root is still open, which the two modes allow.
  CHECK(get(*openFile(files / "a", kView), "s") == expected);
}

TEST_CASE("changes rise one transaction at a time") {
  TestFolder files;
  std::string path = files / "a";
  auto root = createFile(path, kEdit);
  auto sub = folder(*root, "Sub", kReadWrite | STGM_TRANSACTED);
  auto inner = folder(*sub, "Inner", kReadWrite | STGM_TRANSACTED);
  put(*inner, "s", "1");
  CHECK(contents(*inner) == "s=1");
  // Neither inner nor sub has committed, so the root knows only that Sub exists.
  expect(root->Commit());
  CHECK(contentsOf(path) == "Sub{}");
  // Hands the change up to sub and no further; the root's commit after it still finds an empty
  // Sub.
  expect(inner->Commit());
  expect(root->Commit());
  CHECK(contentsOf(path) == "Sub{}");
  // Now the root has the change, but the file gets it only with the root's own commit.
  expect(sub->Commit());
  CHECK(contentsOf(path) == "Sub{}");
  expect(root->Commit());
  CHECK(contentsOf(path) == "Sub{Inner{s=1}}");

  put(*inner, "s", "2");
  // Goes back to the last commit of inner, where s was 1.
  expect(inner->Revert());
  CHECK(contents(*inner) == "s=1");
  put(*inner, "s", "3");
  expect(inner->Commit());
  expect(sub->Revert());  // takes back what inner had handed up
  std::vector<StorageStat> elements;
  CHECK(inner->Elements(elements) == STG_E_REVERTED);
  // contents can open Inner here, because the old handle was cut off and no longer counts as open.
  CHECK(contents(*sub) == "Inner{s=1}");
  put(*sub, "t", "4");
  sub = nullptr;  // without a commit
  expect(root->Commit());
  CHECK(contentsOf(path) == "Sub{Inner{s=1}}");
}

TEST_CASE("who lost its parent or its element answers STG_E_REVERTED") {
  auto root = inMemory();
  // Both are direct, so what is written below them reaches the root without a commit.
  auto sub = folder(*root, "Sub"), deep = folder(*sub, "Deep");
  ComPtr<IStream> below, replaced, destroyed, clone;
  expect(deep->CreateStream("s", kReadWrite, below));
  expect(root->CreateStream("replaced", kReadWrite, replaced));
  expect(root->CreateStream("destroyed", kReadWrite, destroyed));
  expect(destroyed->Clone(clone));
  expect(root->DestroyElement("destroyed"));
  // put creates with STGM_CREATE, which replaces the element even while it is open and cuts off
  // the old handle.
  put(*root, "replaced", "new");
  CHECK(destroyed->Write("x", 1) == STG_E_REVERTED);
  CHECK(clone->Write("x", 1) == STG_E_REVERTED);
  CHECK(replaced->Write("x", 1) == STG_E_REVERTED);
  CHECK(below->Write("x", 1) == S_OK);
  // deep and below are still held, but they end with the storage they were opened from.
  sub = nullptr;
  CHECK(below->Write("x", 1) == STG_E_REVERTED);
  CHECK(deep->Commit() == STG_E_REVERTED);
  // The x written before sub went is kept, the one refused afterwards is not.
  CHECK(contents(*root) == "Sub{Deep{s=x}} replaced=new");
}

TEST_CASE("what is open goes on after a commit") {
  TestFolder files;
  auto root = createFile(files / "a", kEdit);
  auto sub = folder(*root, "Sub");
  auto own = folder(*root, "Own", kReadWrite | STGM_TRANSACTED);
  ComPtr<IStream> small, large;
  expect(sub->CreateStream("small", kReadWrite, small));
  expect(own->CreateStream("large", kReadWrite, large));
  // 5000 bytes exceed the limit of 4096 for small streams, so the two streams are stored in
  // different ways.
  std::string block(5000, 'l');
  for (int i = 1; i <= 3; ++i) {
    // The handles and their positions outlive the commits, so each round appends: after the second
    // there are 2 and 10000 bytes.
    expect(small->Write("s", 1));
    expect(large->Write(block.data(), uint32_t(block.size())));
    // own is transacted and must hand its bytes to the root before the root commits.
    expect(own->Commit());
    expect(root->Commit());
    CHECK(contentsOf(files / "a") ==
          "Own{large=" + std::to_string(5000 * i) + "*l} Sub{small=" + std::string(size_t(i), 's') + "}");
  }
}

TEST_CASE("a document that is only viewed can be changed, but its file cannot") {
  TestFolder files;
  std::string path = files / "a";
  // The root is direct, and all handles are gone at the end of the statement, so the file is
  // complete and free to be opened.
  put(*folder(*createFile(path), "Sub"), "s", "old");
  auto root = openFile(path, kView);
  auto sub = folder(*root, "Sub", kReadWrite | STGM_TRANSACTED);
  put(*sub, "s", "new");
  put(*root, "t", "more");
  // Succeeds although the file is only read, because it goes no further than the root's
  // transaction.
  expect(sub->Commit());
  // contents opens Sub itself and would be refused while this handle lives.
  sub = nullptr;
  CHECK(contents(*root) == "t=more Sub{s=new}");
  CHECK(root->Commit() == STG_E_ACCESSDENIED);
  root = nullptr;
  CHECK(contentsOf(path) == "Sub{s=old}");

  root = openFile(path, STGM_READ | STGM_SHARE_DENY_WRITE);  // without a transaction nothing may change
  ComPtr<IStream> stream;
  CHECK(root->CreateStream("t", kReadWrite, stream) == STG_E_ACCESSDENIED);
  CHECK(root->OpenStorage("Sub", kReadWrite, sub) == STG_E_ACCESSDENIED);
  CHECK(root->DestroyElement("Sub") == STG_E_ACCESSDENIED);
  // Reading remains possible; the mode must ask for no more than the root has.
  sub = folder(*root, "Sub", STGM_READ);
  CHECK(sub->OpenStream("s", STGM_READ, stream) == S_OK);
  CHECK(stream->Write("x", 1) == STG_E_ACCESSDENIED);
  CHECK(stream->SetSize(1) == STG_E_ACCESSDENIED);
}

TEST_CASE("a direct root needs no commit") {
  TestFolder files;
  put(*createFile(files / "a"), "s", "1");
  CHECK(contentsOf(files / "a") == "s=1");
  put(*openFile(files / "a", kReadWrite), "s", "2");
  CHECK(contentsOf(files / "a") == "s=2");
}

TEST_CASE("elements are copied, moved and renamed") {
  auto root = inMemory(), other = inMemory();
  put(*folder(*root, "Sub"), "a", "1");
  // The unnamed parents live until the end of the statement. If one were let go before the write,
  // the storages and streams below it would be cut off.
  put(*folder(*folder(*root, "Sub"), "Deep"), "b", std::string(100000, 'b'));
  put(*root, "c", "3");
  put(*folder(*other, "Sub"), "a", "replaced");
  put(*folder(*other, "Sub"), "kept", "4");
  // The list is made before the first copy, so Copy already exists in root, still empty, when root
  // is copied to other. That is where Copy{} in the text below comes from.
  for (auto& to : {other, folder(*root, "Copy")}) {  // another root and the same one
    expect(root->CopyTo(*to));
    CHECK(get(*to, "c") == "3");
    CHECK(contents(*folder(*to, "Sub")).substr(0, 3) == "a=1");
  }
  // Copying merges: a is replaced, while kept, which only the target had, remains.
  CHECK(contents(*other) == "c=3 Sub{a=1 Deep{b=100000*b} kept=4} Copy{}");
  expect(other->DestroyElement("Copy"));

  CHECK(root->MoveElementTo("Sub", *other, "Sub", false) == STG_E_FILEALREADYEXISTS);
  // While the storage is open it can be neither moved nor renamed, nor put into itself.
  auto open = folder(*root, "Sub");
  CHECK(root->MoveElementTo("Sub", *open, "Itself", false) == STG_E_ACCESSDENIED);
  CHECK(root->RenameElement("Sub", "Other") == STG_E_ACCESSDENIED);
  open = nullptr;
  expect(root->MoveElementTo("Sub", *other, "Moved", false));
  CHECK(contents(*other) == "c=3 Sub{a=1 Deep{b=100000*b} kept=4} Moved{a=1 Deep{b=100000*b}}");
  CHECK(root->RenameElement("c", "Copy") == STG_E_FILEALREADYEXISTS);
  // The new name differs only in letter case, so the element meets no other and the rename
  // succeeds.
  expect(root->RenameElement("c", "C"));
  // Finds Copy, since letter case does not count here either.
  expect(root->DestroyElement("copy"));
  CHECK(contents(*root) == "C=3");
}

TEST_CASE("several threads work on one root, each with its own stream") {
  TestFolder files;
  WithoutSync quick;
  auto root = createFile(files / "a", kEdit);
  std::vector<std::thread> threads;
  for (char name = 'a'; name < 'e'; ++name) {
    // The main thread creates each stream and hands it over, so a thread holds no other reference
    // to the storage.
    ComPtr<IStream> stream;
    expect(root->CreateStream(std::string(1, name), kReadWrite, stream));
    threads.emplace_back([name, stream = std::move(stream)]() mutable {
      std::string bytes(700, name), found(700, 0);
      for (int i = 0; i < 200; ++i) {
        expect(stream->Write(bytes.data(), 700));
        // Each round writes 700 bytes, goes back and reads them, which leaves the position at the
        // end again. 200 rounds make the 140000 bytes checked below.
        expect(stream->Seek(-700, STREAM_SEEK_CUR));
        expect(stream->Read(found.data(), 700));
        // An exception that leaves a thread ends the whole program, so mixed-up bytes cannot go
        // unnoticed.
        if (found != bytes) throw std::runtime_error("another stream's bytes");
      }
      stream = nullptr;  // lets go here, while the others go on
    });
  }
  // These commits run while the threads write and may catch any state in between; only the one
  // after the joins must hold every byte.
  for (int i = 0; i < 50; ++i) expect(root->Commit());
  for (auto& thread : threads) thread.join();
  expect(root->Commit());
  CHECK(contentsOf(files / "a") == "a=140000*a b=140000*b c=140000*c d=140000*d");
}

TEST_CASE("an element is open once") {
  auto root = inMemory();
  ComPtr<IStream> first, second;
  ComPtr<IStorage> sub = folder(*root, "Sub"), again;
  expect(root->CreateStream("s", kReadWrite, first));
  // Even reading is refused while the first handle lives.
  CHECK(root->OpenStream("s", STGM_READ, second) == STG_E_ACCESSDENIED);
  CHECK(root->OpenStorage("Sub", kReadWrite, again) == STG_E_ACCESSDENIED);
  CHECK(root->OpenStream("s", STGM_READ, first) == S_OK);  // the variable lets go first
  // sub goes first and then root; first is still held but has lost its parent.
  root = sub = nullptr;
  CHECK(first->Write("x", 1) == STG_E_REVERTED);
}

TEST_CASE("a plain file is recognised and converted") {
  TestFolder files;
  std::string path = files / "old.rpt";
  writeFile(path, "old report");
  put(*createFile(files / "new.rpt"), "s", "1");
  CHECK(StgIsStorageFile(files / "new.rpt") == S_OK);
  // S_FALSE is an answer and not a failure: the file is there but is no storage. A missing file
  // does fail.
  CHECK(StgIsStorageFile(path) == S_FALSE);
  CHECK(StgIsStorageFile(files / "missing") == STG_E_FILENOTFOUND);
  ComPtr<IStorage> root;
  CHECK(StgOpenStorage(path, kView, root) == STG_E_FILEALREADYEXISTS);

  // The old bytes appear as a stream named CONTENTS. The status is a success other than S_OK, so a
  // caller can tell that it converted.
  CHECK(StgCreateDocfile(path, kView | STGM_CONVERT, root) == STG_S_CONVERTED);
  CHECK(contents(*root) == "CONTENTS=old report");
  CHECK(root->Commit() == STG_E_ACCESSDENIED);
  root = nullptr;
  CHECK(StgCreateDocfile(path, kEdit | STGM_CONVERT, root) == STG_S_CONVERTED);
  put(*root, "s", "more");
  // The conversion is part of the transaction, so the file keeps its old bytes until the commit.
  CHECK(readFile(path) == "old report");
  expect(root->Commit());
  CHECK(contentsOf(path) == "s=more CONTENTS=old report");
}

TEST_CASE("a new file, an old one, and none") {
  TestFolder files;
  std::string path = files / "a";
  ComPtr<IStorage> root;
  // A missing file, a missing folder and a path that is itself a folder each have a status of
  // their own.
  CHECK(StgOpenStorage(path, kEdit, root) == STG_E_FILENOTFOUND);
  CHECK(StgOpenStorage(files / "no/folder", kEdit, root) == STG_E_PATHNOTFOUND);
  CHECK(StgOpenStorage(files.path, kView, root) == STG_E_ACCESSDENIED);
  CHECK(StgOpenStorage(path, kEdit | STGM_CREATE, root) == STG_E_INVALIDFLAG);
  put(*createFile(path), "s", "1");
  // Without STGM_CREATE a file that exists is not replaced.
  CHECK(StgCreateDocfile(path, kReadWrite, root) == STG_E_FILEALREADYEXISTS);

  CHECK(StgCreateDocfile(path, kEdit | STGM_CREATE, root) == S_OK);  // the old one stays until the commit
  CHECK(contents(*root) == "");
  root = nullptr;
  CHECK(contentsOf(path) == "s=1");
  // With a direct root there is no commit to wait for, so the old file is emptied at once.
  createFile(path);
  CHECK(contentsOf(path) == "");

  root = openFile(path, kReadWrite | STGM_DELETEONRELEASE);
  root = nullptr;
  // The status of a missing file, as contentsOf writes it.
  CHECK(contentsOf(path) == "80030002");
  root = createFile("", kCreate | STGM_DELETEONRELEASE);  // temporary
  put(*root, "s", std::string(100000, 's'));
  expect(root->Commit());
  CHECK(contents(*root) == "s=100000*s");
  // The temporary root is still open, yet nothing of it shows in the folder, and the file deleted
  // above has not come back.
  CHECK(outputOf({"ls", "-A", files.path}) == "");
}

TEST_CASE("a whole file in memory") {
  auto root = inMemory();
  put(*folder(*root, "Sub"), "s", std::string(70000, 's'));
  std::string bytes;
  expect(StgBytes(*root, bytes));
  ComPtr<IStorage> copy;
  expect(StgOpenInMemory(bytes, copy));
  CHECK(contents(*copy) == "Sub{s=70000*s}");
  expect(StgBytes(*folder(*copy, "Sub"), bytes));  // a part becomes a file of its own
  expect(StgOpenInMemory(bytes, root));
  CHECK(contents(*root) == "s=70000*s");
}

TEST_CASE("each opener says what the others may not") {
  constexpr uint32_t kExclusive = kReadWrite, kWatch = STGM_READ | STGM_SHARE_DENY_WRITE | STGM_TRANSACTED,
                     kCopy = STGM_READ | STGM_SHARE_DENY_NONE | STGM_PRIORITY,
                     kTogether = STGM_READWRITE | STGM_SHARE_DENY_NONE | STGM_TRANSACTED;
  // Here STG_E_SHAREVIOLATION comes when the second opener wants the file for itself; the other
  // conflicts give STG_E_LOCKVIOLATION. A conflict works both ways: kWatch forbids writing and so
  // fails after kEdit, as kEdit fails after kWatch.
  struct {
    uint32_t first, second;
    HRESULT status;
  } rows[] = {
      {kEdit, kView, S_OK},
      {kEdit, kCopy, S_OK},
      {kEdit, kEdit, STG_E_LOCKVIOLATION},
      {kEdit, kWatch, STG_E_LOCKVIOLATION},
      {kEdit, kExclusive, STG_E_SHAREVIOLATION},
      {kView, kEdit, S_OK},
      {kView, kExclusive, STG_E_SHAREVIOLATION},
      {kWatch, kWatch, S_OK},
      {kWatch, kEdit, STG_E_LOCKVIOLATION},
      {kExclusive, kView, STG_E_LOCKVIOLATION},
      {kTogether, kTogether, S_OK},
      {kTogether, kEdit, STG_E_LOCKVIOLATION},
  };
  TestFolder files;
  // The handle is let go at once, so that it does not count as an opener in the rows.
  createFile(files / "a");
  for (auto& row : rows) {
    CAPTURE(row.first);
    CAPTURE(row.second);
    auto first = openFile(files / "a", row.first);
    ComPtr<IStorage> second;
    CHECK(StgOpenStorage(files / "a", row.second, second) == row.status);
    // Leaves first as the only opener, so the later attempt is measured against it alone.
    second = nullptr;
    // The lowest two bits hold the kind of access. A first opener that only reads cannot commit,
    // so its row ends here.
    if ((row.first & 3) == STGM_READ) continue;
    put(*first, "s", "1");
    expect(first->Commit());  // the new file is shared as the old one was
    CHECK(StgOpenStorage(files / "a", row.second, second) == row.status);
  }
}
