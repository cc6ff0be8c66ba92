#include "support/older_file.h"

#include "framework/files/tlv_file.h"
#include "platform/ole/byte_reader.h"
#include "support/makers/makers.h"
#include "support/xbase_tables.h"

using namespace vr;

const char OlderFile::kOrders[] = R"(table orders orders.dbf
table clients clients.dbf
link orders.CLIENT = clients.ID
select {orders.AMOUNT} > 0
formula Double number = {orders.AMOUNT} * 2
sort orders.ID
group clients.NAME
section page header
text Beträge | bis heute
section group header 1
row 0 3000 name(1)
section details
row 0 1500 orders.ID | 2000 1500 orders.AMOUNT | 4000 1500 @Double
section group footer 1
row 2000 1500 sum(orders.AMOUNT)
section grand total
row 2000 1500 sum(orders.AMOUNT)
section page footer
row 0 1500 #page number
)";

OlderFile::OlderFile(const std::string& form, const std::string& lines) {
  writeXBaseTable(*this / "clients.dbf", {"ID N(4,0); NAME C(8)", {"1|Abel", "2|Müller"}});
  writeXBaseTable(*this / "orders.dbf", {"ID N(4,0); CLIENT N(4,0); AMOUNT N(7,2); NOTE M; PAID L",
                                         {"12|1|0.25|a|T", "10|2|5.50|b|F", "13|2|0||F", "11|1|20|c|T"}});
  makeFile("older_report", "report Orders\n" + form + lines, file);
}

OlderFileRecords::OlderFileRecords(const std::string& file) {
  std::unique_ptr<QMTLVFile> input;
  if (QMOpenMemoryTLVFile(readFile(file), input)) throw std::runtime_error(file);
  for (std::pair<uint16_t, std::string> record; !input->ReadRecord(record.first, record.second);)
    all.push_back(record);
}

std::string OlderFileRecords::bytes(size_t count) const {
  std::string written;
  for (size_t i = 0; i < std::min(count, all.size()); ++i) {
    written += words({all[i].first, uint16_t(all[i].second.size())});
    written += all[i].second;
  }
  return written;
}

size_t OlderFileRecords::find(uint16_t tag, size_t from) const {
  while (from < all.size() && all[from].first != tag) ++from;
  if (from == all.size()) throw std::runtime_error("no such record");
  return from;
}

std::string words(std::initializer_list<uint16_t> numbers) {
  std::string bytes;
  for (const uint16_t number : numbers) appendNumber(bytes, number);
  return bytes;
}
