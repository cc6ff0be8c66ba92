#include "support/older_records.h"

#include "framework/compressed_records.h"
#include "platform/ole/byte_reader.h"
#include "report/sources/data_source_manager.h"

namespace vr {
namespace {

constexpr size_t kCityLength = 2;

}  // namespace

OlderRecords::OlderRecords(const std::vector<Row>& rows) {
  header.headerLength = 1;
  header.recordLength = 23;
  header.records = uint32_t(rows.size());
  header.hasMemos = true;
  header.readDay = QMDateToDayNumber(2001, 2, 3);
  header.readSecond = 4 * 3600;
  records = '\0';
  for (const auto& [id, city, amount, note] : rows) {
    records += char(0b011 | (amount ? 0b100 : 0) | (note ? 0b1000 : 0));
    appendNumber(records, id * kNumberScale);
    records += (city + '\0').substr(0, kCityLength);
    appendNumber(records, amount.value_or(0) * kNumberScale);
    appendNumber(records, uint32_t(memos.size()));
    appendNumber(records, uint32_t());  // its number, which nobody reads
    if (!note) continue;
    appendNumber(memos, uint32_t(note->size() + 1));
    memos += *note + '\0';
  }
}

void OlderRecords::setOrder(const std::vector<uint32_t>& numbers) {
  order.clear();
  for (const uint32_t number : numbers) {
    appendNumber(order, uint16_t(number / 1000));
    appendNumber(order, uint16_t(number % 1000));
  }
  header.orderSize = uint32_t(order.size());
}

std::string OlderRecords::blocks() const {
  auto memory = std::make_unique<QMMemFile>();
  const QMMemFile& written = *memory;
  QMTLVDiskFile file(std::move(memory));
  for (const auto& [tag, bytes] : {std::pair(older::kSavedRecords, &records),
                                   {older::kSavedMemos, &memos},
                                   {older::kSavedOrder, &order}}) {
    QMMemFile source(*bytes);
    must(CompressToRecords(file, tag, source));
  }
  return written.GetBytes();
}

std::unique_ptr<SROldFormatRecordReader> OlderRecords::reader(const TestReport& report) const {
  auto made = std::make_unique<SROldFormatRecordReader>(header);
  for (const auto& [name, bit, offset] : columns) made->AddDatabaseField(report.field(name), bit, offset);
  return made;
}

void OlderRecords::attachTo(const TestReport& report, std::string blocks) const {
  std::unique_ptr<QMTLVFile> file;
  must(QMOpenMemoryTLVFile(std::move(blocks), file));
  auto saved = reader(report);
  must(saved->ReadBlocks(*file));
  must(saved->Load(report.definition()));
  DSDataSourceManager& sources = *report.document().GetDataSourceManager();
  DSDataSourceBase* source;
  must(sources.AttachLegacySavedData(std::move(saved)));
  must(sources.GetDataSource(DSDataSourceParameters(&report.document()), source));
  must(sources.PrepareDataSources(source, {}));
}

}  // namespace vr
