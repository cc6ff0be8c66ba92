// The records of what a report chooses about reading: its options, and the user's parts of its query.
#include "database/access/stored_text.h"
#include "database/definition/stored_groups.h"

namespace vr::stored {
namespace {

constexpr size_t kOptionBytes = 112;
// The name's 32 bytes end at 0x3B, right before the next option at 0x3C, so the field has no room
// to grow.
constexpr size_t kRequestedDriverAt = 0x1C, kRequestedDriverBytes = 32;

// The slot refers to the variable itself, so a list of these must not outlive the options and
// flags it was made from.
struct PlacedOption {
  size_t offset;
  Slot slot;
};

// Packing and unpacking both walk this one list, so an offset changed here changes for both.
std::vector<PlacedOption> placesOf(DBReportOptions& options, uint32_t& flags) {
  return {
      {0x00, options.useIndexForSpeed},
      {0x02, options.translateDosStrings},
      {0x04, options.translateDosMemos},
      {0x06, options.convertDateTimeType},
      {0x08, options.convertNullFieldToDefault},
      {0x0A, options.morePrintEngineErrorMessages},
      {0x0C, options.previewStart},
      {0x18, options.sqlDataCaseSensitive},
      {0x1A, options.driverChangeRequested},
      {0x3C, options.dataSourceWord},
      {0x3E, options.olapStringWidth},
      {0x40, options.olapDecimals},
      {0x42, options.olapIndentOffset},
      {0x44, options.olapSuppressMissing},
      {0x46, options.olapSuppressZero},
      {0x48, options.olapGenerationCount},
      {0x4A, options.olapStoreOutline},
      {0x58, options.createGroupTree},
      {0x5C, flags},
      {0x66, options.asyncQuery},
      {0x6C, options.selectDistinct},
      {0x6E, options.browseDistinct},
  };
}

std::string packOptions(DBReportOptions options) {
  std::string bytes(kOptionBytes, '\0');
  // Bit 0 is the only flag kept. Others that a read record had are gone after the next save.
  uint32_t flags = options.cartesianProduct;
  for (const auto& [offset, slot] : placesOf(options, flags)) bytes.replace(offset, slot.size(), slot.Pack());
  // At most 31 bytes are copied, which leaves the last one zero as the terminator.
  toStoredText(options.requestedDriver).copy(&bytes[kRequestedDriverAt], kRequestedDriverBytes - 1);
  return bytes;
}

// What the bytes lack, or give a value that has no meaning, is as the user's options have it.
DBReportOptions unpackOptions(std::string bytes) {
  const DBReportOptions defaults;
  // A short record gets its tail from the packed defaults: one of 0x5C bytes takes its last 20
  // from there, flags and asyncQuery among them.
  if (bytes.size() < kOptionBytes) bytes += packOptions(defaults).substr(bytes.size());

  DBReportOptions options;
  uint32_t flags = 0;
  for (const auto& [offset, slot] : placesOf(options, flags))
    slot.Unpack(std::string_view(bytes).substr(offset));
  options.cartesianProduct = flags & 1;
  options.requestedDriver =
      fromStoredText(bytes.substr(kRequestedDriverAt, kRequestedDriverBytes - 1).c_str());
  if (options.convertDateTimeType > vrKeepDateTimeType)
    options.convertDateTimeType = defaults.convertDateTimeType;
  if (options.previewStart > DBReportOptions::PreviewStart::FullSize)
    options.previewStart = defaults.previewStart;
  return options;
}

}  // namespace

void transferOptions(Stream& stream, DBReportOptions& options) {
  if (!stream.Carries(kOptions, true)) return;
  std::string bytes = packOptions(options);
  stream.Bytes(kOptions, bytes);
  if (stream.IsReading()) options = unpackOptions(std::move(bytes));
}

void transferUserSql(Stream& stream, SQLUserParts& parts) {
  std::string* const texts[] = {&parts.from.before, &parts.from.after, &parts.where.before,
                                &parts.where.after};
  bool present[std::size(texts)];
  // On writing, these tell which texts follow. On reading, the words overwrite them, so the loop
  // below takes just the texts that the stream has, in the order of the array.
  for (size_t i = 0; i < std::size(texts); ++i) present[i] = !texts[i]->empty();
  stream.Values(kUserSqlWords,
                {parts.from.replaced, present[0], present[1], parts.where.replaced, present[2], present[3]});
  for (size_t i = 0; i < std::size(texts); ++i)
    if (present[i]) stream.Text(kUserSqlText, *texts[i]);
}

// This clause has no words. One text alone replaces the generated order, and two go around it.
void transferUserOrder(Stream& stream, SQLUserParts::Clause& order) {
  if (!stream.Carries(kUserSqlText, order != SQLUserParts::Clause())) return;
  // A replaced order must go out as one text, since a second would make it read as not replaced.
  if (order.replaced) order.before += std::exchange(order.after, {});
  stream.Text(kUserSqlText, order.before);
  // On writing this leaves the flag as it was; on reading, a second text clears it. An order with
  // only a text before it therefore still writes an empty second one.
  order.replaced = !stream.Carries(kUserSqlText, !order.replaced);
  if (!order.replaced) stream.Text(kUserSqlText, order.after);
}

}  // namespace vr::stored
