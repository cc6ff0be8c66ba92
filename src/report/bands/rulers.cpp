/*
 * Keeps the guidelines of rulers, finds them by position, and stores and reads them in three
 * forms. A ruler owns its guidelines, and their order in the list need not be that of their
 * positions, so the look-ups by position search the whole list. New guidelines, and those read
 * from a stream or from memory, come from CreateGuideline, which settles their kind and owner; the
 * older form brings finished objects, which are checked and adopted afterwards.
 */
#include "report/bands/rulers.h"

#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/objects/object_records.h"

namespace vr {
namespace {

constexpr uint16_t kCountTag = 263, kHorizontalTag = 264, kVerticalTag = 266;  // end marks follow their tags

uint16_t tagOf(const RDRulerDefinition& ruler) {
  return ruler.IsHorizontal() ? kHorizontalTag : kVerticalTag;
}

// Serves both writing and reading, so the two cannot differ in the order of fields. The sink
// decides whether the count is taken from the variable or put into it.
ErrorCode transferHead(FieldSink sink, uint16_t tag, int64_t& count) {
  if (auto e = sink.Begin(tag, kRecordVersion, 1)) return e;
  if (auto e = sink.Begin(kCountTag, kRecordVersion, 1)) return e;
  if (auto e = sink.Count(As::Word, count)) return e;
  if (auto e = sink.End()) return e;
  return sink.End();
}

// The guideline that `comesBefore` all others strictly between two positions; of equal ones the first.
template <class Order>
RDGuideline* outermost(const QMOwnerArray<RDGuideline>& guidelines, int64_t after, int64_t before,
                       Order comesBefore) {
  // Both limits are excluded. They are 64 bits wide so that a limit can lie outside all possible
  // positions. With positions 100, 300 and 200, the greatest below 300 is 200.
  RDGuideline* best = nullptr;
  for (auto& guideline : guidelines) {
    const int32_t position = guideline->GetPosition();
    if (position > after && position < before && (!best || comesBefore(position, best->GetPosition())))
      best = guideline.get();
  }
  return best;
}

}  // namespace

// A guideline runs across its ruler, hence the opposite kind. The reference is taken before the
// move, which empties the pointer but leaves the object where it is.
RDGuideline& RDRulerDefinition::CreateGuideline(int32_t index) {
  std::unique_ptr<RDGuideline> made;
  if (IsHorizontal())
    made = std::make_unique<RDVerticalGuideline>();
  else
    made = std::make_unique<RDHorizontalGuideline>();
  RDGuideline& guideline = *made;
  guideline.SetOwner(this);
  guidelines_.InsertAt(At{index}, std::move(made));
  return guideline;
}

RDGuideline* RDRulerDefinition::GetGuideline(int32_t index) const {
  // This index is the place in the list, not the rank by position.
  return index >= 0 && index < guidelines_.GetSize() ? guidelines_[index] : nullptr;
}

bool RDRulerDefinition::DeleteGuideline(const RDGuideline* guideline) {
  return guidelines_.Delete(guideline);
}

// ---- By position

RDGuideline* RDRulerDefinition::GetFirstGuideline() const {
  return outermost(guidelines_, INT64_MIN, INT32_MAX, std::less());
}

RDGuideline* RDRulerDefinition::GetLastGuideline() const {
  // A guideline at the very top, or above it, is never the last: whoever asks wants to know how far down the
  // section is in use.
  return outermost(guidelines_, 0, INT64_MAX, std::greater());
}

RDGuideline* RDRulerDefinition::GetPreviousGuideline(int32_t position) const {
  // A guideline at the same position is not a previous one: of 100, 200 and 200, the one before
  // 200 is 100.
  return outermost(guidelines_, INT64_MIN, position, std::greater());
}

RDGuideline* RDRulerDefinition::GetNextGuideline(int32_t position) const {
  return outermost(guidelines_, position, INT64_MAX, std::less());
}

RDGuideline* RDRulerDefinition::GetGuidelineByOrder(int32_t n) const {
  // Counts back from the last: with guidelines at 100, 200, 300 and 400, n = 1 gives two steps,
  // from 400 to 200. An n past the end gives no steps and so the last one.
  if (n <= 0) return GetFirstGuideline();
  RDGuideline* guideline = GetLastGuideline();
  // Guidelines at one position are passed in one step, so the steps may outlast them.
  for (int32_t steps = guidelines_.GetSize() - n - 1; guideline && steps > 0; --steps)
    if (RDGuideline* previous = guideline->GetPrevious()) guideline = previous;
  return guideline;
}

// ---- A section's ruler

RDReportDefinition* RDVerticalRulerDefinition::GetReportDefinition() const {
  return section_ ? section_->GetReportDefinition() : nullptr;
}

RDHorizontalGuideline& RDVerticalRulerDefinition::InsertGuideline(int32_t order) {
  // This has to be looked up before the new guideline is created, which would otherwise count in
  // the search itself. Order 0 has nothing above it and starts from the top of the section.
  const RDGuideline* above = order < 0   ? GetLastGuideline()
                             : order > 0 ? GetGuidelineByOrder(order - 1)
                                         : nullptr;
  auto& guideline = static_cast<RDHorizontalGuideline&>(CreateGuideline(order));
  // A twip below the guideline above, which only then is its previous one. MoveTo measures from there.
  guideline.SetPosition((above ? above->GetPosition() : 0) + 1);
  guideline.MoveTo(guideline.AddOffset());
  return guideline;
}

RDHorizontalGuideline& RDVerticalRulerDefinition::AddGuideline(int32_t position, bool attach) {
  // Unlike InsertGuideline, this takes the position as given, and spacing is seen to only with
  // `attach`.
  auto& guideline = static_cast<RDHorizontalGuideline&>(CreateGuideline());
  guideline.SetPosition(position);
  if (attach) guideline.EnsureSpacing();
  return guideline;
}

// ---- Stored forms

ErrorCode RDRulerDefinition::SaveTSLV(QMTSLVStream& stream) {
  int64_t count = guidelines_.GetSize();
  if (auto e = transferHead({stream, true}, tagOf(*this), count)) return e;
  for (auto& guideline : guidelines_)
    if (auto e = guideline->SaveTSLV(stream)) return e;
  // The end mark is one above the opening tag: 265 for a horizontal ruler, 267 for a vertical one.
  return writeEndMark(stream, tagOf(*this) + 1);
}

ErrorCode RDRulerDefinition::ReadTSLV(QMTSLVStream& stream) {
  int64_t count = 0;
  if (auto e = transferHead({stream, false}, tagOf(*this), count)) return e;
  // The old guidelines go only once the head has been read, so a bad head leaves the ruler as it
  // was. A later failure leaves it with those created so far.
  guidelines_.DeleteAll();
  while (count--)
    if (auto e = CreateGuideline().LoadFromStream(stream)) return e;
  return readEndMark(stream, tagOf(*this) + 1);
}

// There are no tags or end marks here, so LoadFromMemory has to read the count and the guidelines
// in just this order.
ErrorCode RDRulerDefinition::StoreToMemory(QMArchive& archive) const {
  int64_t count = guidelines_.GetSize();
  if (auto e = FieldSink(archive).Count(As::Word, count)) return e;
  for (auto& guideline : guidelines_)
    if (auto e = guideline->WriteToArchive(archive)) return e;
  return 0;
}

ErrorCode RDRulerDefinition::LoadFromMemory(QMArchive& archive) {
  uint16_t count = 0;
  if (auto e = archive.ReadWord(count)) return e;
  guidelines_.DeleteAll();
  while (count--)
    if (auto e = CreateGuideline().ReadFromArchive(archive)) return e;
  return 0;
}

ErrorCode RDRulerDefinition::SerializeEx(QMArchive& archive) {
  if (auto e = beginOlderForm(archive)) return e;
  if (auto e = SerializeObjects(archive, guidelines_)) return e;
  // The archive has made these objects by itself, so a missing one or one that runs along the
  // ruler is refused here, and the owner is set by hand.
  for (auto& guideline : guidelines_) {
    if (!guideline || guideline->IsHorizontal() == IsHorizontal()) return QMSetError(error::notSupported);
    guideline->SetOwner(this);
  }
  return beginOlderForm(archive);  // Both kinds of rulers have this word.
}

ErrorCode RDHorizontalRulerDefinition::SerializeEx(QMArchive& archive) {
  if (auto e = RDRulerDefinition::SerializeEx(archive)) return e;
  // The report is the one being read. The stored reference is read to get past it and then
  // dropped.
  report_ = definitionOf(archive);
  RDReportDefinition* named = nullptr;
  return archive.ReadObjectReference(named);
}

ErrorCode RDVerticalRulerDefinition::SerializeEx(QMArchive& archive) {
  if (auto e = RDRulerDefinition::SerializeEx(archive)) return e;
  // The section named here is dropped too, and section_ stays as it was.
  RDSection* named = nullptr;
  return archive.ReadBorrowedObject(named);
}

}  // namespace vr
