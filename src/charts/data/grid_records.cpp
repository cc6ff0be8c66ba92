/*
 * Turns sort keys into places in a list of summaries for storing, and finds the fields by those
 * places again when loading. One function serves both directions and both stored forms: the sink
 * tells whether it stores, and holds either a record stream or an archive. The summaries must
 * therefore be there before their keys are loaded, in the order they had when stored.
 */
#include "charts/data/grid_records.h"

#include "report/fields/field_definition.h"

namespace vr {
namespace {

constexpr uint16_t kSortsTag = 319, kSortsEnd = 320;

// The field is stored by its place, so the key itself goes without it.
ErrorCode writeDirection(FieldSink& sink, const RDSortField& key) {
  RDSortField bare(nullptr, key.GetDirection());
  return sink.Records() ? bare.SaveTSLV(*sink.Records()) : bare.SerializeByReference(*sink.Archive());
}

ErrorCode readDirection(FieldSink& sink, RDSortField& key) {
  return sink.Records() ? key.ReadTSLV(*sink.Records()) : key.SerializeByReference(*sink.Archive());
}

}  // namespace

ErrorCode transferSummarySorts(FieldSink& sink, std::vector<std::unique_ptr<RDSortField>>& keys,
                               std::span<RDFieldDefinition* const> summaries, CountedAs as) {
  std::vector<int16_t> places;
  // The places are all looked up before anything is written, so a key that is not a summary leaves
  // no half-written list.
  if (sink.IsStoring())
    for (const auto& key : keys) {
      const auto found = std::ranges::find(summaries, key->GetField());
      if (found == summaries.end()) return QMSetError(error::notSupported);
      places.push_back(int16_t(found - summaries.begin()));
    }

  QMTSLVStream* records = sink.Records();
  if (records) {
    const ErrorCode missing = sink.Begin(kSortsTag, kRecordVersion, 4);
    if (missing == error::recordNotFound && !sink.IsStoring()) {
      keys.clear();
      return 0;
    }
    if (missing) return missing;
  }
  if (auto e = TransferList(sink, places, As::Word,
                            [&](int16_t& place) { return TransferValue(sink, place, As::Short); }))
    return e;
  if (records)
    if (auto e = sink.End()) return e;

  if (sink.IsStoring()) {
    for (const auto& key : keys)
      if (auto e = writeDirection(sink, *key)) return e;
    return records ? writeEmptyRecord(*records, kSortsEnd, 1) : 0;
  }
  keys.clear();
  for (const int16_t place : places) {
    // A negative place becomes a huge size_t, so one test covers both ends: with three summaries,
    // -1 and 3 both fail.
    if (size_t(place) >= summaries.size()) return QMSetError(error::notSupported);
    auto key = std::make_unique<RDSortField>(nullptr, vrAscendingOrder, as);
    if (auto e = readDirection(sink, *key)) return e;
    key->SetField(summaries[size_t(place)]);
    keys.push_back(std::move(key));
  }
  return records ? readEndMark(*records, kSortsEnd) : 0;
}

}  // namespace vr
