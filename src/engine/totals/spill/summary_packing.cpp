/*
 * Turns the results of a summary array into bytes and back, spending only two bits on a result
 * that is missing or zero. Packing lets each result choose its shortest exact form and notes the
 * choice in the state bits ahead of the values. Unpacking needs an array with the same summaries
 * in the same order, because the result types, which decide how many bytes to take, are not
 * stored. The variants with a length wrap the plain ones, so that a reader can step over a whole
 * block.
 */
#include "engine/totals/spill/summary_packing.h"

#include <cfloat>
#include <cmath>

#include "platform/ole/byte_reader.h"

namespace vr {
namespace {

enum SummaryState : uint8_t { Full, NoValue, Zero, Compact };
constexpr uint16_t kStatesInByte = 4;
constexpr int kStateBits = 2;

bool isFloat(double number) {
  return std::abs(number) <= FLT_MAX && double(float(number)) == number;
}

SummaryState packNumber(double number, std::string& bytes) {
  if (number == 0) return Zero;
  if (!isFloat(number)) {
    appendNumber(bytes, number);
    return Full;
  }
  appendNumber(bytes, float(number));
  return Compact;
}

// 65535 still takes 2 bytes, 65536 takes 4.
SummaryState packCount(uint32_t count, std::string& bytes) {
  if (count == 0) return Zero;
  if (count > UINT16_MAX) {
    appendNumber(bytes, count);
    return Full;
  }
  appendNumber(bytes, uint16_t(count));
  return Compact;
}

SummaryState packResult(FieldType type, const SummarySlot& result, std::string& bytes) {
  if (!result.data()) return NoValue;
  if (result.state == SummarySlot::Count) return packCount(result.count, bytes);
  if (result.state != SummarySlot::Bytes) return packNumber(result.number, bytes);
  const std::string_view value = bytesOfValue(type, result.bytes);
  bytes += value;
  // A value without bytes is stored as missing, so that the reader does not try to take one.
  return value.empty() ? NoValue : Full;
}

void takeResult(uint16_t index, SummaryState state, ByteReader& in, DSSummaryArray& summaries,
                DSTotallerArena& arena) {
  const FieldType type = (*summaries.GetInfos())[index].GetResultType();
  auto set = [&](auto value) {
    summaries.SetResult(index, &value, arena);
  };
  if (state == NoValue) return summaries.SetResult(index, nullptr, arena);
  if (type == FieldType::Int32s)
    return set(state == Zero ? 0u : state == Full ? in.number<uint32_t>() : in.number<uint16_t>());
  if (IsNumericType(type))
    return set(state == Zero ? 0. : state == Full ? in.number<double>() : double(in.number<float>()));
  const std::string_view value = type == FieldType::String ? in.line() : in.take(FixedSizeOf(type));
  // Whether the bytes sufficed is known only after taking them, so ok() is asked before the
  // pointer is used.
  summaries.SetResult(index, in.ok() ? value.data() : nullptr, arena);
}

}  // namespace

void packSummaries(const DSSummaryArray& summaries, std::string& bytes) {
  const size_t states = bytes.size();
  const uint16_t count = summaries.GetSize();
  // Room for the states comes first and is filled in later: 5 summaries need (5 + 3) / 4 = 2
  // bytes. It is addressed by index, as appending values may move the string's memory.
  bytes.append((count + kStatesInByte - 1u) / kStatesInByte, 0);
  for (uint16_t i = 0; i < count; ++i) {
    const FieldType type = (*summaries.GetInfos())[i].GetResultType();
    const SummaryState state = packResult(type, summaries.GetResult(i), bytes);
    // Summary 5 with state 3 goes into byte 1, shifted by 2 bits, which adds 12.
    bytes[states + i / kStatesInByte] |= char(state << i % kStatesInByte * kStateBits);
  }
}

ErrorCode unpackSummaries(std::string_view& bytes, DSSummaryArray& summaries, DSTotallerArena& arena) {
  ByteReader in(bytes);
  const uint16_t count = summaries.GetSize();
  const std::string_view states = in.take((count + kStatesInByte - 1u) / kStatesInByte);
  for (uint16_t i = 0; in.ok() && i < count; ++i) {
    const int state = uint8_t(states[i / kStatesInByte]) >> i % kStatesInByte * kStateBits & 3;
    takeResult(i, SummaryState(state), in, summaries, arena);
  }
  if (!in.ok()) return QMSetError(error::summariesNotUnpacked);
  // The caller's view moves on only after success; the array may have taken some results before a
  // failure.
  bytes = in.rest();
  return 0;
}

bool arePackedFor(const DSSummaryInfoList& infos, std::string_view bytes) {
  OwnedSummaries read(infos);
  const uint16_t count = infos.size(), ownStates = count % kStatesInByte;
  const size_t last = count / kStatesInByte;
  // State bits beyond the last summary must be 0. With 5 summaries, byte 1 has one state of its
  // own, so its upper 6 bits are tested.
  const bool hasOtherStates =
      ownStates && last < bytes.size() && uint8_t(bytes[last]) >> ownStates * kStateBits;
  return !hasOtherStates && !unpackSummaries(bytes, read.array, read.arena) && bytes.empty();
}

// ---- With their length

ErrorCode packSummariesWithLength(const DSSummaryArray& summaries, std::string& bytes) {
  // Packed apart first, so that results that are too long leave the caller's bytes untouched.
  std::string packed;
  packSummaries(summaries, packed);
  if (packed.size() > UINT16_MAX)
    return QMSetError(error::summariesNotPacked, QMSetError(error::notSupported));
  appendNumber(bytes, uint16_t(packed.size()));
  bytes += packed;
  return 0;
}

ErrorCode unpackSummariesWithLength(std::string_view& bytes, DSSummaryArray& summaries,
                                    DSTotallerArena& arena) {
  ByteReader in(bytes);
  // Confines unpacking to the stated length. Afterwards the view moves on by that length, even if
  // the results took less.
  std::string_view packed = in.take(in.number<uint16_t>());
  if (!in.ok()) return QMSetError(error::summariesNotPacked, QMSetError(error::notSupported));
  if (auto e = unpackSummaries(packed, summaries, arena)) return e;
  bytes = in.rest();
  return 0;
}

}  // namespace vr
