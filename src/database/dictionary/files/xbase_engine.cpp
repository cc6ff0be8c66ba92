// A table of a current dictionary, through the library that reads and writes it (files/xbase_access_api.h).
#include <cstring>

#include "database/dictionary/files/table_engine.h"
#include "database/dictionary/files/table_libraries.h"
#include "platform/base/enum_size.h"
#include "platform/ole/byte_reader.h"

namespace vr {

namespace {

// The library takes lists as arrays of pointers. These point into the vector, which must stay
// alive and must not grow while they are in use.
template <class T>
std::vector<const T*> pointersTo(const std::vector<T>& items) {
  std::vector<const T*> pointers;
  for (const T& item : items) pointers.push_back(&item);
  return pointers;
}

// The values of a tag's fields, one behind the other. Also: DictTableFile::BuildKeyLayout,
// BuildDictionaryTableLayout.
std::vector<DictKeyPart> keyPartsOf(const DictTableLayout& layout, const DictTagLayout& tag) {
  // The offset advances by the field's size in memory, not by its width in the file. Two fields of
  // 4 and 2 bytes lie at 0 and 4, and the key has 6 bytes.
  std::vector<DictKeyPart> parts;
  uint32_t offset = 0;
  for (size_t position : {tag.first, tag.second}) {
    if (position == DictTagLayout::kNone) break;
    const DictFieldLayout& field = layout.fields[position];
    parts.push_back({field.name, uint16_t(field.kind), field.width, offset});
    offset += field.size;
  }
  return parts;
}

// Replaces the extension: "a.dbf" gives "a.dbt", the name under which the memo file was unpacked
// beside the data.
std::string memoPathOf(const std::string& path) {
  return path.substr(0, path.rfind('.')) + ".dbt";
}

// One table with the handles that the library has given for it. The data handle tells whether the
// table is open, and tags_ has one handle for each tag of the layout while it is.
class XbaseTableEngine final : public DictTableEngine {
 public:
  XbaseTableEngine(const DictTableLayout& layout, std::shared_ptr<XbaseAccessLibrary> library)
      : layout_(layout), heldLibrary_(std::move(library)) {
    // Fields are numbered from 0 in the order of the layout, and putField passes that number on.
    // The names and the layout are referred to, not copied, so the layout must outlive the engine.
    for (uint16_t i = 0; i < layout.fields.size(); ++i) {
      const DictFieldLayout& field = layout.fields[i];
      fields_.push_back({field.name, uint16_t(field.kind), i, layout.offsetOf(i), field.width,
                         uint16_t(field.type), field.size});
    }
  }
  ~XbaseTableEngine() override { static_cast<void>(Close()); }

  ErrorCode Create(const std::string& path) override;
  ErrorCode Open(const std::string& path, DictAccess) override;
  ErrorCode Close() override;
  ErrorCode Read(DictSearch, size_t tag, std::string_view key, std::string& row) override;
  ErrorCode Insert(size_t tag, std::string_view row) override;

 private:
  // A warning counts as success. An error has its message shown by the library, and callers get
  // the one integrity error, whatever the number was.
  ErrorCode check(int32_t result) {
    return library_.ReportResult(result) ? 0 : QMSetError(error::dictionaryIntegrityError);
  }
  ErrorCode fetchMemo(const DictRecordField&, std::string& row);
  ErrorCode putField(const DictRecordField&, std::string_view value);

  const DictTableLayout& layout_;
  // Must stand before library_, which is initialized from it. The shared ownership also keeps the
  // library there for the Close in the destructor.
  const std::shared_ptr<XbaseAccessLibrary> heldLibrary_;
  XbaseAccessLibrary& library_ = *heldLibrary_;
  std::vector<DictRecordField> fields_;
  XbaseHandle data_ = kClosedXbaseHandle, index_ = kClosedXbaseHandle, memo_ = kClosedXbaseHandle;
  std::vector<XbaseHandle> tags_;
};

// Describes the table as three linked lists of structures: fields, the fields of each key, and
// tags. Each vector is filled before pointers into it are taken, because growing would move its
// elements.
ErrorCode XbaseTableEngine::Create(const std::string& path) {
  std::vector<DictFileField> fields;
  for (const DictFieldLayout& field : layout_.fields)
    fields.push_back({field.name, field.type, field.width, 0});

  std::vector<std::vector<const DictFileField*>> keys;
  for (const DictTagLayout& tag : layout_.tags) {
    keys.push_back({&fields[tag.first]});
    if (tag.second != DictTagLayout::kNone) keys.back().push_back(&fields[tag.second]);
  }
  std::vector<DictFileTag> tags;
  for (const DictTagLayout& tag : layout_.tags) {
    // The tags made so far give the position of the key that belongs to the next one.
    const auto& key = keys[tags.size()];
    tags.push_back({tag.name, layout_.keyWidth(tag), int32_t(key.size()), key.data()});
  }
  return check(library_.create(path.c_str(), int32_t(fields.size()), pointersTo(fields).data(), 0,
                               int32_t(tags.size()), pointersTo(tags).data(), layout_.hasMemo()));
}

// The library has one way to open a table, which serves for both kinds of access.
ErrorCode XbaseTableEngine::Open(const std::string& path, DictAccess) {
  // The library opens the first tag together with the files, so the layout needs at least one. The
  // loop below opens the others by name and position, and stops at the first failure.
  tags_.assign(layout_.tags.size(), kClosedXbaseHandle);
  const std::string memoPath = layout_.hasMemo() ? memoPathOf(path) : "";
  ErrorCode result = check(library_.open(path.c_str(), layout_.hasMemo() ? memoPath.c_str() : nullptr, 0,
                                         layout_.tags[0].name, &data_, &memo_, &index_, &tags_[0], 0, 0));
  for (size_t i = 1; i < tags_.size() && !result; ++i)
    result = check(library_.openTag(layout_.tags[i].name, index_, &tags_[i], int32_t(i)));
  // Takes back a partial opening: tags that are still at the closed value are skipped, and the
  // data file is closed if it was opened.
  if (result) static_cast<void>(Close());
  return result;
}

// The tags go before the files that they belong to. Closing a table that is not open does nothing
// and succeeds.
ErrorCode XbaseTableEngine::Close() {
  for (XbaseHandle tag : tags_)
    if (tag != kClosedXbaseHandle) static_cast<void>(library_.closeTag(tag));
  tags_.clear();
  if (data_ == kClosedXbaseHandle) return 0;
  XbaseHandle closed = kClosedXbaseHandle;
  const ErrorCode result = check(library_.closeData(&data_, &index_, &memo_, &closed, 0));
  // The handles are forgotten even when the library reports a failure, so that a second Close, as
  // from the destructor, does not pass them on again.
  data_ = index_ = memo_ = kClosedXbaseHandle;
  return result;
}

// The tag must be one of the layout's, which the caller checks. After a failure the row may hold
// zeros or a part of a row, and the caller has to discard it.
ErrorCode XbaseTableEngine::Read(DictSearch search, size_t tag, std::string_view key, std::string& row) {
  struct {
    XbaseSearch search;
    bool isFirst;
  } static constexpr kSearches[] = {
      // The ways to search, in the order of DictSearch.
      {XbaseSearch::NextInTag, true},      {XbaseSearch::NextInTag, false}, {XbaseSearch::Equal, true},
      {XbaseSearch::EqualOrGreater, true}, {XbaseSearch::NextInFile, true}, {XbaseSearch::NextInFile, false},
  };
  static_assert(std::size(kSearches) == enumSize<DictSearch>());
  const auto [mode, isFirst] = kSearches[size_t(search)];

  const std::vector<DictKeyPart> parts = keyPartsOf(layout_, layout_.tags[tag]);
  const auto partPointers = pointersTo(parts);
  const DictKeyLayout keyLayout{uint32_t(parts.size()), partPointers.data()};
  // The library reads the key by its parts, so it gets the full size: a short or empty key is
  // filled up with zeros. The copy also leaves the caller's bytes alone.
  std::string wholeKey(key);
  wholeKey.resize(layout_.keySize(layout_.tags[tag]));

  // The list ends with a null, for a table that another program has made may have further columns.
  auto fields = pointersTo(fields_);
  fields.push_back(nullptr);

  // The library writes into this buffer at the offsets in the list of fields. It therefore needs
  // its full size beforehand.
  row.assign(layout_.rowSize(), '\0');
  int16_t found = 0, hasRead = 0;
  int32_t work = 0;
  if (auto e = check(library_.read(&data_, &tags_[tag], wholeKey.data(), 0, mode, &keyLayout, &found,
                                   row.data(), fields.data(), 0, &work, &hasRead, isFirst)))
    return e;
  // A successful call does not yet mean a row: both flags must be set, otherwise the search has
  // run out.
  if (!found || !hasRead) return QMSetError(error::endOfFile);
  for (const DictRecordField& field : fields_)
    if (field.type == 'M')
      if (auto e = fetchMemo(field, row)) return e;
  return 0;
}

// The row has the number of the memo's block. Its text takes that place.
ErrorCode XbaseTableEngine::fetchMemo(const DictRecordField& field, std::string& row) {
  // Read before the replacement below, which overwrites these bytes.
  const auto block = ByteReader(std::string_view(row).substr(field.offset, field.size)).number<uint32_t>();
  char* text = nullptr;
  if (auto e = check(library_.fetchMemo(memo_, int32_t(block), &text, 0))) return e;
  // The text is cut so that a zero remains at its end: a field of 256 bytes keeps at most 255. A
  // null gives an empty text. The copy is made at once, because the library's buffer does not
  // outlast the next fetch.
  const std::string_view kept = text ? std::string_view(text, strnlen(text, field.size - 1)) : "";
  // Filled up with zeros to the same size, so that the offsets of the later fields still hold.
  row.replace(field.offset, field.size, std::string(kept).append(field.size - kept.size(), '\0'));
  return 0;
}

// The row enters all tags, whichever one is named.
ErrorCode XbaseTableEngine::Insert(size_t, std::string_view row) {
  for (const DictRecordField& field : fields_)
    if (auto e = putField(field, row.substr(field.offset, field.size))) return e;
  int32_t work = 0;
  return check(library_.insert(data_, 0, &work, 0, tags_.data(), int32_t(tags_.size())));
}

// Texts and memos end at their first zero, or take the whole field if there is none. The copy
// supplies the closing zero that the library needs.
ErrorCode XbaseTableEngine::putField(const DictRecordField& field, std::string_view value) {
  if (field.type != 'N') {
    const std::string text(value.substr(0, value.find('\0')));
    return check(library_.putField(data_, memo_, text.c_str(), field.type, field.number, 0, 0));
  }
  const bool isWord = field.kind == uint16_t(DictValueKind::Word);
  // Numbers of 16 and of 32 bits both go as a double, which holds them exactly.
  const double number = isWord ? ByteReader(value).number<uint16_t>() : ByteReader(value).number<uint32_t>();
  return check(library_.putField(data_, memo_, &number, 'N', field.number, 0, 0));
}

}  // namespace

std::unique_ptr<DictTableEngine> MakeXbaseTableEngine(const DictTableLayout& layout) {
  return MakeXbaseTableEngine(layout, XbaseAccessLibrary::Get());
}

// Takes the library from outside, so that an engine can work with another instance than the one of
// the process.
std::unique_ptr<DictTableEngine> MakeXbaseTableEngine(const DictTableLayout& layout,
                                                      std::shared_ptr<XbaseAccessLibrary> library) {
  return std::make_unique<XbaseTableEngine>(layout, std::move(library));
}

}  // namespace vr
