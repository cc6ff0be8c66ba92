/*
 * Builds a sound compound file in memory, damages one part of it for each row and checks the
 * status with which it then opens. Bytes finds the FAT and the directory records through the
 * numbers in the file's own header, so a change that needs them must reach them before it spoils
 * those numbers. The few changes that do no harm must also leave the tree readable. A second test
 * nests storages 20000 deep and takes them through saving, loading, copying and destroying.
 */
#include "contents.h"
#include "platform/storage/compound_file.h"
#include "support/folder.h"

using namespace vr;

namespace {

// A sound file, whose parts can be reached by name.
struct Bytes {
  std::string file;

  template <class T>
  T& at(size_t position) {
    // The position is not checked and must lie within the file; the reference dies when the string
    // is resized.
    return *reinterpret_cast<T*>(file.data() + position);
  }
  // The header fills the first 512 bytes, so sector 0 begins at 512 and sector 3 at 2048.
  size_t sector(uint32_t number) { return (size_t(number) + 1) * 512; }
  CompoundHeader& header() { return at<CompoundHeader>(0); }
  // Looks only in the first FAT sector, whose 128 entries cover sectors 0 to 127; the small sample
  // needs no more.
  uint32_t& fat(uint32_t number) { return at<uint32_t>(sector(header().fat[0]) + 4 * number); }
  uint32_t& miniFat(uint32_t piece) { return at<uint32_t>(sector(header().miniFatStart) + 4 * piece); }
  DirectoryRecord& record(int number) {  // the directory lies in one piece
    return at<DirectoryRecord>(sector(header().directoryStart) + sizeof(DirectoryRecord) * size_t(number));
  }
};
// These must match the order of the records in the file that soundFile makes; Sub is the element
// named Storage.
enum { Root, Small, Large, Sub, Inner };  // the records

// The rows depend on these sizes. 200 bytes take 4 pieces of 64, so a size of 300, which needs 5,
// outruns the chain. 5000 bytes take 10 sectors of 512, so 6000 needs 12 and fails, while 4200
// needs 9 and leaves one over.
Bytes soundFile() {
  ComPtr<IStorage> root;
  expect(StgCreateInMemory(root));
  put(*root, "S", std::string(200, 's'));
  put(*root, "Large", std::string(5000, 'l'));
  put(*folder(*root, "Storage"), "Inner", std::string(100, 'i'));
  Bytes bytes;
  expect(StgBytes(*root, bytes.file));
  return bytes;
}

}  // namespace

TEST_CASE("damaged files") {
  struct {
    const char* damage;
    // Lambdas that capture nothing convert to this plain function pointer.
    void (*change)(Bytes&);
    HRESULT status;
  } rows[] = {
      {"none", [](Bytes&) {}, S_OK},
      {"empty", [](Bytes& b) { b.file.clear(); }, STG_E_INVALIDHEADER},
      {"cut within the header", [](Bytes& b) { b.file.resize(100); }, STG_E_INVALIDHEADER},
      {"another signature", [](Bytes& b) { b.header().signature++; }, STG_E_INVALIDHEADER},
      {"another version", [](Bytes& b) { b.header().version = 5; }, STG_E_INVALIDHEADER},
      {"another byte order", [](Bytes& b) { b.header().byteOrder = 0xFEFF; }, STG_E_INVALIDHEADER},
      {"sectors of 2^63 bytes", [](Bytes& b) { b.header().sectorShift = 63; }, STG_E_INVALIDHEADER},
      {"pieces of 128 bytes", [](Bytes& b) { b.header().miniShift = 7; }, STG_E_INVALIDHEADER},
      {"a FAT larger than the file", [](Bytes& b) { b.header().fatSectors = 0x7FFFFFFF; },
       STG_E_INVALIDHEADER},
      {"nothing but the header", [](Bytes& b) { b.file.resize(512); }, STG_E_INVALIDHEADER},

      {"no FAT", [](Bytes& b) { b.header().fatSectors = 0; }, STG_E_DOCFILECORRUPT},
      {"a FAT beyond the file", [](Bytes& b) { b.header().fat[0] = 1000; }, STG_E_DOCFILECORRUPT},
      {"one FAT sector twice",
       [](Bytes& b) {
         // The count must rise too, because it says how many entries of the list are in use.
         b.header().fatSectors = 2;
         b.header().fat[1] = b.header().fat[0];
       },
       STG_E_DOCFILECORRUPT},
      {"further FAT sectors that are not there", [](Bytes& b) { b.header().fatSectors = 12; },
       STG_E_DOCFILECORRUPT},
      {"no directory", [](Bytes& b) { b.header().directoryStart = EndOfChain; }, STG_E_DOCFILECORRUPT},
      {"a directory that runs in a circle",
       [](Bytes& b) { b.fat(b.header().directoryStart) = b.header().directoryStart; }, STG_E_DOCFILECORRUPT},
      {"a root that is a stream", [](Bytes& b) { b.record(Root).type = StreamRecord; }, STG_E_DOCFILECORRUPT},
      {"a kind that there is not", [](Bytes& b) { b.record(Small).type = 3; }, STG_E_DOCFILECORRUPT},
      {"an endless name", [](Bytes& b) { b.record(Small).nameBytes = 0xFFFE; }, STG_E_DOCFILECORRUPT},
      {"no name", [](Bytes& b) { b.record(Small).nameBytes = 2; }, STG_E_DOCFILECORRUPT},
      {"one name twice",
       [](Bytes& b) {
         std::copy_n(b.record(Large).name, 32, b.record(Small).name);
         // The length is stored apart from the letters, so both must be copied to make the names
         // equal.
         b.record(Small).nameBytes = b.record(Large).nameBytes;
       },
       STG_E_DOCFILECORRUPT},
      {"a record below itself", [](Bytes& b) { b.record(Small).left = Small; }, STG_E_DOCFILECORRUPT},
      {"a storage within itself", [](Bytes& b) { b.record(Inner).left = Sub; }, STG_E_DOCFILECORRUPT},
      {"a record beyond the directory", [](Bytes& b) { b.record(Root).first = 1000; }, STG_E_DOCFILECORRUPT},

      {"a stream larger than its chain", [](Bytes& b) { b.record(Large).size = 6000; }, STG_E_DOCFILECORRUPT},
      {"a stream larger than the file", [](Bytes& b) { b.record(Large).size = 0xFFFFFFFF; },
       STG_E_DOCFILECORRUPT},
      {"a stream that runs in a circle",
       [](Bytes& b) { b.fat(b.record(Large).start + 1) = b.record(Large).start; }, STG_E_DOCFILECORRUPT},
      {"a stream that crosses the directory",
       [](Bytes& b) { b.record(Large).start = b.header().directoryStart; }, STG_E_DOCFILECORRUPT},
      {"a small stream larger than its chain", [](Bytes& b) { b.record(Small).size = 300; },
       STG_E_DOCFILECORRUPT},
      {"two small streams in one place", [](Bytes& b) { b.record(Inner).start = b.record(Small).start; },
       STG_E_DOCFILECORRUPT},
      {"a small stream in a circle",
       [](Bytes& b) { b.miniFat(b.record(Small).start) = b.record(Small).start; }, STG_E_DOCFILECORRUPT},
      {"small streams without their FAT", [](Bytes& b) { b.header().miniFatStart = EndOfChain; },
       STG_E_DOCFILECORRUPT},
      {"a mini stream of 4 GB", [](Bytes& b) { b.record(Root).size = 0xFFFFFFFF; }, STG_E_DOCFILECORRUPT},
      {"the last sector cut", [](Bytes& b) { b.file.resize(b.file.size() - 1); }, STG_E_DOCFILECORRUPT},

      // What other writers leave behind does no harm.
      {"sizes with rubbish in the upper half", [](Bytes& b) { b.record(Large).size += uint64_t(7) << 32; },
       S_OK},
      {"a chain longer than its stream", [](Bytes& b) { b.record(Large).size = 4200; }, S_OK},
      {"an empty stream that begins somewhere", [](Bytes& b) { b.record(Inner).size = 0; }, S_OK},
  };
  TestFolder files;
  for (auto& row : rows) {
    CAPTURE(row.damage);
    // Each row damages a file of its own, so that nothing carries over to the next.
    Bytes bytes = soundFile();
    row.change(bytes);
    ComPtr<IStorage> root;
    CHECK(StgOpenInMemory(bytes.file, root) == row.status);
    // The search stops at the equals sign, because one harmless row leaves Inner empty.
    if (row.status == S_OK) CHECK(contents(*root).find("Storage{Inner=") != std::string::npos);
  }
}

TEST_CASE("storages may lie as deep as a file can nest them") {
  ComPtr<IStorage> root;
  expect(StgCreateInMemory(root));
  std::vector<ComPtr<IStorage>> levels{root};
  // Each level stays open in the vector, since letting go of a parent would end the storages below
  // it.
  for (int i = 0; i < 20000; ++i) levels.push_back(folder(*levels.back(), "S"));
  put(*levels.back(), "s", "deep");
  std::string bytes;
  expect(StgBytes(*root, bytes));
  root = nullptr;
  // The line above dropped one reference to the root, and this drops the other.
  levels.erase(levels.begin());  // ends all the others
  CHECK(levels.back()->Commit() == STG_E_REVERTED);
  levels.clear();
  expect(StgOpenInMemory(bytes, root));
  ComPtr<IStorage> copy;
  expect(StgCreateInMemory(copy));
  expect(root->CopyTo(*copy));
  std::string copied;
  expect(StgBytes(*copy, copied));
  // contents calls itself once for each level, so the deep copy is compared by size instead.
  CHECK(copied.size() == bytes.size());
  expect(root->DestroyElement("S"));
  CHECK(contents(*root) == "");
}
