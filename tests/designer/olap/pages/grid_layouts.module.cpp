// A library that reads grid layouts, as another tool would bring it. Its files begin with the line "layout",
// and go on with
//
//   row|Region|1|\\Region\\France|\\Region\\Germany   also column; a mode, and members by their unique names
//   slice|Product|\\Product\\Toys
#include <cstring>
#include <fstream>
#include <sstream>
#include <string>
#include <vector>

#include "designer/olap/pages/import_library_api.h"
#include "platform/com/bstr.h"

using namespace vr;

namespace {

using Words = std::vector<std::string>;

// The copy comes from malloc by way of strdup. The receiver owns it and gives it back through
// ImpQRVFreeString, which calls free in this same library.
char* lend(const std::string& text) {
  return strdup(text.c_str());
}

// Reference counting for the objects handed out here. The count starts at 1, which belongs to
// whoever receives the new object, so no AddRef is needed when it is passed on.
template <class Interface>
class Counted : public Interface {
 public:
  virtual ~Counted() = default;
  HRESULT QueryInterface(const GUID&, void** out) final {
    *out = nullptr;
    return E_NOINTERFACE;
  }
  uint32_t AddRef() final { return ++count_; }
  uint32_t Release() final {
    // The new count is kept in a local variable because count_ is gone once the object has deleted
    // itself.
    const uint32_t left = --count_;
    if (!left) delete this;
    return left;
  }

 private:
  uint32_t count_ = 1;
};

// Holds its own copy of the names, so it can outlive the Members object that made it.
class Enumerator : public Counted<IImportedMemberEnumerator> {
 public:
  explicit Enumerator(Words members) : members_(std::move(members)) {}
  HRESULT Reset() override {
    next_ = 0;
    return S_OK;
  }
  // Hands out up to count names and goes on from there at the next call. With 257 names and a
  // count of 256, the first call fetches 256, the second 1 and the third 0. The end shows only in
  // fetched, as the result is S_OK each time.
  HRESULT Next(int32_t count, char** names, int16_t* codes, int32_t* fetched) override {
    for (*fetched = 0; *fetched < count && next_ < members_.size(); ++*fetched) {
      names[*fetched] = lend(members_[next_++]);
      codes[*fetched] = 0;
    }
    return S_OK;
  }

 private:
  const Words members_;
  size_t next_ = 0;
};

class Members : public Counted<IImportedMembers> {
 public:
  explicit Members(Words members) : members_(std::move(members)) {}
  HRESULT GetCount(int32_t* count) override {
    *count = int32_t(members_.size());
    return S_OK;
  }
  HRESULT GetEnumerator(IImportedMemberEnumerator** out) override {
    *out = new Enumerator(members_);
    return S_OK;
  }

 private:
  const Words members_;
};

// Reads its answers from the words of one line: 1 is the name, 2 the mode, and the members begin
// at 3. "column|Product|0" has just three words, which gives an empty member list.
class Dimension : public Counted<IImportedDimension> {
 public:
  explicit Dimension(Words line) : line_(std::move(line)) {}
  HRESULT GetName(char** name) override {
    *name = lend(line_.at(1));
    return S_OK;
  }
  HRESULT GetMode(int16_t* mode) override {
    *mode = int16_t(std::stoi(line_.at(2)));
    return S_OK;
  }
  HRESULT GetMembers(IOlapDimension*, IImportedMembers** out) override {
    *out = new Members({line_.begin() + 3, line_.end()});
    return S_OK;
  }

 private:
  const Words line_;
};

class Slice : public Counted<IImportedSlice> {
 public:
  explicit Slice(Words line) : line_(std::move(line)) {}
  HRESULT GetDimensionName(char** name) override {
    *name = lend(line_.at(1));
    return S_OK;
  }
  HRESULT GetMember(IOlapDimension* dimension, IOlapMember** member) override {
    // The member is looked up in the caller's dimension by its unique name, and a failure there is
    // passed back unchanged.
    return dimension->GetMember(Bstr(line_.at(2)).get(), member);
  }

 private:
  const Words line_;
};

class Layout : public Counted<IImportedLayout> {
 public:
  // The first line decides the result. An empty file counts as not opened, since there is no line
  // to read. "fails 80040509" returns that hexadecimal number as the error, which lets a test
  // choose one.
  HRESULT Open(const char* path) override {
    std::ifstream file(path);
    std::string line;
    if (!std::getline(file, line)) return kImportNotOpened;
    if (line.starts_with("fails ")) return hresult(uint32_t(std::stoul(line.substr(6), nullptr, 16)));
    if (line != "layout") return hresult(0x80040501);
    while (std::getline(file, line)) {
      Words words;
      std::istringstream parts(line);
      // Splits the line at the bars. The first word then sorts it: "row" and "column" have their
      // own lists, and other words go to the slices.
      for (std::string word; std::getline(parts, word, '|');) words.push_back(word);
      (words[0] == "row" ? rows_ : words[0] == "column" ? columns_ : slices_).push_back(words);
    }
    return S_OK;
  }
  HRESULT GetRowCount(int32_t* count) override { return countOf(rows_, count); }
  HRESULT GetRow(int32_t i, IImportedDimension** out) override { return make<Dimension>(rows_, i, out); }
  HRESULT GetColumnCount(int32_t* count) override { return countOf(columns_, count); }
  HRESULT GetColumn(int32_t i, IImportedDimension** out) override {
    return make<Dimension>(columns_, i, out);
  }
  HRESULT GetSliceCount(int32_t* count) override { return countOf(slices_, count); }
  HRESULT GetSlice(int32_t i, IImportedSlice** out) override { return make<Slice>(slices_, i, out); }

 private:
  static HRESULT countOf(const std::vector<Words>& lines, int32_t* count) {
    *count = int32_t(lines.size());
    return S_OK;
  }
  // Makes an Item from line i, counted from 0, and leaves its one reference to the caller.
  template <class Item, class Interface>
  static HRESULT make(const std::vector<Words>& lines, int32_t i, Interface** out) {
    *out = new Item(lines.at(size_t(i)));
    return S_OK;
  }

  std::vector<Words> rows_, columns_, slices_;
};

}  // namespace

// The entry point through which a reader gets its first object; rows, columns and slices are
// reached from there. The pointer is cast to the interface before it is stored as void*, because
// the caller takes it back as that type.
extern "C" HRESULT ImpQRVCreateObject(const GUID& iid, void** out) {
  if (iid != IImportedLayout::iid) return E_NOINTERFACE;
  *out = static_cast<IImportedLayout*>(new Layout);
  return S_OK;
}
extern "C" int32_t ImpQRVFreeString(char* text) {
  free(text);
  return 0;
}
