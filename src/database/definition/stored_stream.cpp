/*
 * Packs values into tagged records when writing and takes them back when reading, through the same
 * calls in the same order. A reading stream loads its records in the constructor and then moves
 * next_ forward only, while a writing one hands each record straight to the file. Both directions
 * meet in Bytes: Text and Values build the bytes for it or decode what it found. A failure noted
 * by Fail turns Bytes into a no-op for the rest of the stream.
 */
#include "database/definition/stored_stream.h"

#include <algorithm>

#include "database/access/stored_text.h"

namespace vr::stored {
namespace {

constexpr ErrorCode kTextTooLong{28898};  // the id of its text

// The forms of the last letter that the stream's letter has reached, the shortest first.
std::span<const Form> formsOf(const Record& record, char letter) {
  // The forms must lie in ascending order of letter, and one without a letter ends the list early.
  const auto end = std::ranges::find_if(
      record.forms, [&](const Form& form) { return !form.letter || form.letter > letter; });
  if (end == record.forms.begin()) return {};
  // Several forms may share a letter. With forms of letters a, b, b, c and the stream at b, end
  // stands at c and the result is the two forms of b.
  return {std::ranges::find(record.forms, std::prev(end)->letter, &Form::letter), end};
}

std::string convertTextBlock(std::string_view block, std::string (*convert)(std::string_view)) {
  const size_t end = block.find('\0');
  // "ab" with two zeros behind it is converted and keeps both zeros. "ab", a zero and "c" stays as
  // it is, and so does a block without a zero.
  if (end == block.npos || block.find_first_not_of('\0', end) != block.npos) return std::string(block);
  return convert(block.substr(0, end)) + std::string(block.substr(end));
}

}  // namespace

Slot::Slot(std::span<uint16_t> words)
    : value_(words.data()),
      size_(2),
      count_(words.size()),
      get_([](const void* from, size_t i) -> uint32_t { return static_cast<const uint16_t*>(from)[i]; }),
      set_([](void* to, size_t i, uint32_t number) { static_cast<uint16_t*>(to)[i] = uint16_t(number); }) {}

std::string Slot::Pack() const {
  std::string bytes;
  // The low byte comes first: 0x1234 in two bytes becomes 0x34, 0x12. An element may take at most
  // 4 bytes, as a wider one would shift the 32-bit number too far.
  for (size_t element = 0; element < count_; ++element)
    for (size_t i = 0; i < size_; ++i) bytes += char(get_(value_, element) >> 8 * i);
  return bytes;
}

void Slot::Unpack(std::string_view bytes) const {
  if (bytes.size() < size()) return;
  for (size_t element = 0; element < count_; ++element) {
    uint32_t number = 0;
    for (size_t i = 0; i < size_; ++i) number |= uint32_t(uint8_t(bytes[element * size_ + i])) << 8 * i;
    set_(value_, element, number);
  }
}

Stream::Stream(QMTLVFile& file, Direction direction) : file_(file), direction_(direction) {
  if (!IsReading()) return;
  // Reading stops only at an error, and the end of the file is one too. ending_ keeps it, and the
  // error that was current before is put back, so that a normal end leaves no trace.
  const QMErrorInfoPtr before = QMGetCurrentError();
  for (ReadRecord record; !ending_;) {
    if (auto e = file_.ReadRecord(record.tag, record.data))
      ending_ = QMMakeCurrentError(e);
    else
      records_.push_back(std::move(record));
  }
  static_cast<void>(QMSetCurrentError(before));
}

bool Stream::IsNext(const Record& record) {
  // A file that broke off early must not look like one that merely lacks an optional record, so
  // running out for another reason than the end of the file is a failure.
  if (next_ == records_.size() && ending_ && ending_.code() != error::endOfFile) failToRead();
  return !failed_ && next_ < records_.size() && records_[next_].tag == record.tag;
}

bool Stream::IsAhead(const Record& record) const {
  return std::ranges::count(std::span(records_).subspan(next_), record.tag, &ReadRecord::tag) > 0;
}

uint16_t Stream::NextTag() const {
  return next_ < records_.size() ? records_[next_].tag : 0;
}

size_t Stream::NextLength() const {
  return next_ < records_.size() ? records_[next_].data.size() : 0;
}

void Stream::Bytes(const Record& record, std::string& bytes, size_t leastLength) {
  if (failed_) return;
  if (!IsReading()) {
    if (bytes.size() > QMTLVFile::kMostData)
      return Fail(QMSetError(error::notSupported, QMSetError(kTextTooLong)));
    if (auto e = file_.WriteRecord(record.tag, bytes))
      Fail(e == error::memoryFull ? e : QMSetError(error::notSupported, e));
    return;
  }
  while (next_ < records_.size()) {
    ReadRecord& met = records_[next_++];
    // Records passed over here are used up, those of the right tag that are too short included. A
    // caller that asks out of order therefore loses what lies between.
    if (met.tag != record.tag || met.data.size() < leastLength) continue;
    bytes = std::move(met.data);
    return;
  }
  failToRead();
}

void Stream::Text(const Record& record, std::string& text) {
  // The closing zero is part of the record. A text that holds a zero itself is cut there, in both
  // directions.
  std::string bytes = IsReading() ? std::string() : toStoredText(text.c_str()) + '\0';
  Bytes(record, bytes);
  if (IsReading() && !failed_) text = fromStoredText(bytes.c_str());
}

void Stream::OptionalText(const Record& record, std::string& text) {
  if (Carries(record, !text.empty())) Text(record, text);
}

size_t Stream::Values(const Record& record, std::initializer_list<Slot> slots) {
  const std::span<const Form> forms = formsOf(record, letter);
  if (forms.empty()) return 0;
  std::string bytes;
  if (!IsReading())
    for (const Slot& slot : slots) bytes += slot.Pack();
  Bytes(record, bytes, forms.front().length);
  if (failed_ || !IsReading()) return bytes.size();

  size_t length = 0;
  // The longest form that fits counts. With forms of 8 and 12 bytes, a record of 10 is read as 8
  // and its last two bytes are ignored.
  for (const Form& form : forms)
    if (form.length <= bytes.size()) length = form.length;
  std::string_view rest = std::string_view(bytes).substr(0, length);
  for (const Slot& slot : slots) {
    slot.Unpack(rest);
    // A slot that no longer fits uses up what is left, so the slots behind it keep their values
    // too.
    rest.remove_prefix(std::min(slot.size(), rest.size()));
  }
  return length;
}

uint16_t Stream::CountOf(size_t size) {
  // The cast would turn 65536 into 0, but the failure keeps such a count from being written.
  if (size > UINT16_MAX) Fail(QMSetError(error::notSupported));
  return uint16_t(size);
}

void Stream::Fail(ErrorCode code) {
  failure_.Note(code);
  if (code) failed_ = true;
}

bool Stream::hasRoomFor(size_t records) {
  // Every element of a list takes at least one record, so a larger count must be damaged. It is
  // refused before the list grows to that size.
  if (records > records_.size() - next_) failToRead();
  return !failed_;
}

void Stream::failToRead() {
  if (failed_) return;
  const bool isOutOfMemory = ending_.code() == error::memoryFull;
  Fail(isOutOfMemory ? QMSetCurrentError(ending_) : QMSetErrorWithCause(error::notSupported, ending_));
}

std::string toStoredBlock(std::string_view block) {
  return convertTextBlock(block, toStoredText);
}

std::string fromStoredBlock(std::string_view block) {
  return convertTextBlock(block, fromStoredText);
}

}  // namespace vr::stored
