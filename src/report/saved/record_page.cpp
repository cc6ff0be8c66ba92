/*
 * Keeps a page's records either in memory, in slot order, or as an image in a store, where order_
 * leads from a slot to its place. Write appends an image with the unused string ends cut out and
 * leaves the page alone; FinishWrite then moves the page over to the store. A page built from a
 * count alone gets its contents through TakeImage. Arrange and RewriteRecords work on stored pages
 * by way of full-width records in slot order, and take up a new position only after the store has
 * accepted the image.
 */
#include "report/saved/record_page.h"

#include <algorithm>

#include "report/saved/data_store.h"

namespace vr {
namespace {

constexpr size_t kMoveSize = 3;  // numbers of a move in the plan: source, length, destination

// Copies bytewise, since the four-byte numbers of the header begin at offset 2 and are not
// aligned.
template <class T>
std::byte* put(std::byte* at, T value) {
  std::memcpy(at, &value, sizeof value);
  return at + sizeof value;
}

// The longest text of a field, with its 0: one more than the field's length when some text has none.
size_t longestText(const FieldPlace& field, std::span<const std::byte> records, uint32_t width) {
  size_t longest = 0;
  for (size_t at = field.offset; at < records.size(); at += width)
    longest = std::max(longest, strnlen(reinterpret_cast<const char*>(&records[at]), field.length));
  return longest + 1;
}

}  // namespace

// The right length, no slot out of range and none twice together prove that each slot occurs once.
// Orders index buffers directly, so one read from a file has to pass this.
bool isPermutation(const SlotOrder& order, size_t count) {
  if (order.size() != count) return false;
  std::vector<bool> seen(count);
  for (uint16_t slot : order) {
    if (slot >= count || seen[slot]) return false;
    seen[slot] = true;
  }
  return true;
}

// Serves both directions: with slots it lays records out as sorted, and with order_, the inverse,
// it brings them back into slot order.
RecordBytes inOrder(std::span<const std::byte> records, const SlotOrder& order) {
  const size_t width = records.size() / order.size();
  RecordBytes ordered(records.size());
  for (size_t i = 0; i < order.size(); ++i)
    std::memcpy(&ordered[i * width], &records[order[i] * width], width);
  return ordered;
}

// ---- Compaction

CompactionPlan::CompactionPlan(const RecordLayout& layout, std::span<const std::byte> records,
                               uint32_t width) {
  std::vector<FieldPlace> texts;
  std::ranges::copy_if(layout.fields, std::back_inserter(texts), [&](const FieldPlace& f) {
    return f.type == FieldType::String && f.length && f.fits(width);
  });
  // Each move counts on everything before it having shifted already, so the fields must come by
  // rising offset.
  std::ranges::sort(texts, {}, &FieldPlace::offset);

  uint32_t end = 0;
  for (const FieldPlace& text : texts) {
    if (text.offset < end) continue;  // listed twice
    end = uint32_t(text.offset) + text.length;
    const auto longest = uint32_t(longestText(text, records, width));
    // The moves gathered so far are dropped as well, so the plan is either complete or empty.
    if (longest > text.length) {  // A text lacks its 0: the whole page stays as it is.
      *this = {};
      return;
    }
    if (longest == text.length) continue;
    // Source and destination count the bytes saved so far. With width 30, a text at 4 of length 10
    // whose longest use is 4 gives (14, 16, 8) and saves 6. A second at 20 of length 6, using 2,
    // gives (20, 4, 16), and the stored width is 20.
    moves_.insert(moves_.end(), {end - saved_, width - end, text.offset - saved_ + longest});
    saved_ += text.length - longest;
  }
}

std::optional<CompactionPlan> CompactionPlan::From(const BlockRecord& block, uint32_t width) {
  if (block.plan.size() % kMoveSize) return {};
  CompactionPlan plan;
  for (size_t i = 0; i < block.plan.size(); i += kMoveSize) {
    // Taken as 64 bits, so that source + length cannot wrap round and pass the test below.
    const uint64_t source = block.plan[i], length = block.plan[i + 1], destination = block.plan[i + 2];
    // Each move must shift downwards and reach exactly to the end of what is left: 14 + 16 = 30
    // for the first move, then 20 + 4 = 24 after 6 bytes were saved.
    if (destination >= source || source + length != width - plan.saved_) return {};
    plan.saved_ += uint32_t(source - destination);
  }
  // A stored width of 0 stands for the full width. A plan that would leave nothing of a record is
  // refused.
  if (plan.saved_ == width || width - plan.saved_ != (block.storedWidth ? block.storedWidth : width))
    return {};
  plan.moves_ = block.plan;
  return plan;
}

void CompactionPlan::CompactRecord(std::byte* record) const {
  // Source and destination can overlap, hence memmove. The moves must run in the plan's order.
  for (size_t i = 0; i < moves_.size(); i += kMoveSize)
    std::memmove(record + moves_[i + 2], record + moves_[i], moves_[i + 1]);
}

void CompactionPlan::ExpandRecord(std::byte* record) const {
  // Undoes the last move first. For (14, 16, 8) and (20, 4, 16), four bytes go from 16 back to 20,
  // then sixteen from 8 to 14. The gaps are filled with 0, so bytes that stood behind a text's end
  // are not restored.
  for (size_t i = moves_.size(); i > 0;) {
    i -= kMoveSize;
    const uint32_t source = moves_[i], length = moves_[i + 1], destination = moves_[i + 2];
    std::memmove(record + source, record + destination, length);
    std::memset(record + destination, 0, source - destination);
  }
}

// ---- Headers

PageHeader PageHeader::Of(const std::byte* image) {
  // Reads up to byte 18, so the image must have at least PageHeader::kSize bytes.
  return {valueAs<RecordKind>(image), valueAs<uint32_t>(image + 2), valueAs<uint32_t>(image + 6),
          valueAs<uint32_t>(image + 10), valueAs<uint32_t>(image + 14)};
}

bool PageHeader::Suits(const PageShape& shape) const {
  return kind == shape.kind && width == shape.width && count > 0 && count <= shape.recordsPerPage &&
         (orderLength == 0 || orderLength == count);
}

// ---- Pages

RecordIndexPage::RecordIndexPage(const PageShape& shape, RecordBytes records)
    : shape_(shape), count_(uint32_t(records.size() / shape.width)), records_(std::move(records)) {}

// Until TakeImage the page is neither in memory nor in a store, but count and plan already give
// the size its image must have.
RecordIndexPage::RecordIndexPage(const PageShape& shape, uint32_t count, CompactionPlan plan)
    : shape_(shape), count_(count), plan_(std::move(plan)) {}

std::unique_ptr<RecordIndexPage> CreateRecordPage(const PageShape& shape, RecordBytes& gathered) {
  const bool fillsItsRoom = gathered.size() >= gathered.capacity() / 2;
  auto page = fillsItsRoom ? std::make_unique<RecordIndexPage>(shape, std::move(gathered))
                           : std::make_unique<RecordIndexPage>(shape, gathered);
  // A moved-from vector need not be empty, so it is cleared in both cases.
  gathered.clear();
  return page;
}

size_t RecordIndexPage::GetSize(bool storedForm) const {
  return headSize() + size_t(count_) * (storedForm ? GetStoredWidth() : shape_.width);
}

RecordBytes RecordIndexPage::imageOf(std::span<const std::byte> records, const SlotOrder& order,
                                     const CompactionPlan& plan) const {
  const size_t width = shape_.width, storedWidth = width - plan.GetSavedBytes();
  const size_t size = headSize() + count_ * storedWidth;
  RecordBytes image(size + plan.GetSavedBytes());  // the last record too is compacted where it lies
  std::byte* at = put(image.data(), shape_.kind);
  for (uint32_t number : {count_, shape_.width, shape_.recordsPerPage, uint32_t(order.size())})
    at = put(at, number);
  // Without an order nothing is written here, and its room stays 0 from the buffer's
  // initialization. The records begin at the same offset either way.
  for (uint16_t place : order) at = put(at, place);

  // Must go upwards: each full-width copy spills into the room of the next record, which then
  // overwrites the spill.
  for (size_t i = 0; i < count_; ++i) {
    at = &image[headSize() + i * storedWidth];
    std::memcpy(at, &records[i * width], width);
    plan.CompactRecord(at);
  }
  image.resize(size);
  return image;
}

// ---- Into a store

ErrorCode RecordIndexPage::Write(DataStore& store, const RecordLayout& layout, Written& written) const {
  const ErrorCode failure = guarded([&] {
    // The outcome goes into `written` alone. The records must not change before FinishWrite, which
    // gives up the copy in memory.
    if (!IsInMemory()) return QMSetError(error::pageHasNoRecords);
    written.plan = CompactionPlan(layout, records_, shape_.width);
    return store.append(imageOf(records_, order_, written.plan), written.position);
  });
  return withCause(error::recordPageNotWritten, failure);
}

RecordBytes RecordIndexPage::FinishWrite(DataStore& store, Written written) {
  store_ = &store;
  position_ = written.position;
  plan_ = std::move(written.plan);
  // Emptying records_ is what makes IsInMemory false, so reads go to the store from here on.
  return std::exchange(records_, {});
}

ErrorCode RecordIndexPage::TakeImage(DataStore& store, std::span<const std::byte> image) {
  // The length is checked before anything is read from the image, then the header, then the order.
  // The page takes on the store and the order only after the append has succeeded.
  if (image.size() != GetSize(true)) return damagedSavedData();
  const PageHeader header = PageHeader::Of(image.data());
  if (!header.Suits(shape_) || header.count != count_) return damagedSavedData();
  SlotOrder order(header.orderLength);
  for (size_t i = 0; i < order.size(); ++i) order[i] = valueAs<uint16_t>(&image[PageHeader::kSize + 2 * i]);
  if (!order.empty() && !isPermutation(order, count_)) return damagedSavedData();
  if (auto e = store.append(image, position_)) return e;
  store_ = &store;
  order_ = std::move(order);
  return 0;
}

ErrorCode RecordIndexPage::Arrange(const SlotOrder& slots) {
  if (!IsInStore()) return 0;
  SlotOrder places(count_);
  // Turns the list of slots round: {2, 0, 1} puts slot 2 at place 0 and gives the places {1, 2,
  // 0}. `slots` must be empty or name each slot once; empty means slot order.
  for (size_t place = 0; place < slots.size(); ++place) places[slots[place]] = uint16_t(place);
  if (slots.empty()) places.clear();
  if (places == order_) return 0;

  RecordBytes records;
  if (auto e = LoadRecords(records)) return e;
  if (!slots.empty()) records = inOrder(records, slots);
  uint64_t position;
  // The plan still fits, as the records are the same. A separate position keeps the page on its
  // old image if the append fails.
  if (auto e = store_->append(imageOf(records, places, plan_), position))
    return QMSetError(error::recordPageNotWritten, e);
  position_ = position;
  order_ = std::move(places);
  return 0;
}

ErrorCode RecordIndexPage::RewriteRecords(std::span<const std::byte> records) {
  if (records.size() != size_t(count_) * shape_.width) return QMSetError(error::notSupported);
  if (IsInMemory()) {
    std::ranges::copy(records, records_.begin());
    return 0;
  }
  if (!IsInStore()) return QMSetError(error::noStoreForRecordKind);

  // The records come in slot order, but the image holds them by place.
  RecordBytes placed(records.size());
  for (size_t slot = 0; slot < count_; ++slot)
    std::memcpy(&placed[size_t(GetPlaceOf(uint16_t(slot))) * shape_.width], &records[slot * shape_.width],
                shape_.width);
  if (!plan_.GetSavedBytes())
    return withCause(error::recordPageNotWritten, store_->writeAt(position_ + headSize(), placed));

  // Records of the full width would run from a compacted image into the next page's, so they get a new one.
  uint64_t position;
  if (auto e = store_->append(imageOf(placed, order_, {}), position))
    return QMSetError(error::recordPageNotWritten, e);
  position_ = position;
  // Goes together with the new position: with the old plan, ReadPlaces would take the full-width
  // records for shortened ones.
  plan_ = {};
  return 0;
}

// ---- Reading

const std::byte* RecordIndexPage::GetRecordPointer(uint16_t slot) const {
  return IsInMemory() && slot < count_ ? &records_[size_t(slot) * shape_.width] : nullptr;
}

ErrorCode RecordIndexPage::ReadPlaces(uint32_t first, std::span<std::byte> records) const {
  const size_t width = shape_.width, storedWidth = GetStoredWidth(), count = records.size() / width;
  if (!IsInStore()) return QMSetError(error::noStoreForRecordKind);
  if (first + count > count_) return QMSetError(error::pageRecordIndexOutOfRange);
  // Shortened records are read into the front of the buffer and spread out afterwards. With widths
  // 30 and 20, three records fill bytes 0 to 59; the last then moves from 40 to 60, the middle one
  // from 20 to 30.
  if (auto e =
          store_->readAt(position_ + headSize() + first * storedWidth, records.first(count * storedWidth)))
    return e;
  if (storedWidth == width) return 0;
  // The last record first, since each gets longer where it lies.
  for (size_t i = count; i-- > 0;) {
    std::memmove(&records[i * width], &records[i * storedWidth], storedWidth);
    plan_.ExpandRecord(&records[i * width]);
  }
  return 0;
}

ErrorCode RecordIndexPage::LoadRecords(RecordBytes& records) const {
  if (IsInMemory()) {
    records = records_;
    return 0;
  }
  records.resize(size_t(count_) * shape_.width);
  if (auto e = ReadPlaces(0, records)) return e;
  if (!order_.empty()) records = inOrder(records, order_);
  return 0;
}

ErrorCode RecordIndexPage::ReadImage(bool storedForm, RecordBytes& image) const {
  // The stored bytes can be handed out as they are if that form is wanted or nothing was cut.
  // Otherwise a full-width image is built in slot order, without an order.
  if (IsInStore() && (storedForm || !plan_.GetSavedBytes())) {
    image.resize(GetSize(true));
    return store_->readAt(position_, image);
  }
  RecordBytes records;
  if (auto e = LoadRecords(records)) return e;
  image = imageOf(records, {}, {});
  return 0;
}

}  // namespace vr
