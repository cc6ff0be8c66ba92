// Older reports that a program of its own writes, and the records in them.
#pragma once
#include <vector>

#include "support/folder.h"

// A report over a table of orders and one of clients.
struct OlderFile : TestFolder {
  // Groups the orders by clients, with totals. `form` has lines of its own, such as "compound\n".
  explicit OlderFile(const std::string& form = {}) : OlderFile(form, kOrders) {}
  // Other lines than these: see makers/older_report.py.
  OlderFile(const std::string& form, const std::string& lines);
  static const char kOrders[];
  std::string file = *this / "orders.rpt";
};

struct OlderFileRecords {
  explicit OlderFileRecords(const std::string& file);  // a plain one
  std::string bytes(size_t count = SIZE_MAX) const;

  size_t find(uint16_t tag, size_t from = 0) const;                        // throws when there is none
  std::string& operator[](uint16_t tag) { return all[find(tag)].second; }  // the data of the first one
  using List = std::vector<std::pair<uint16_t, std::string>>;
  void insert(size_t at, const List& records) {
    all.insert(all.begin() + int(at), records.begin(), records.end());
  }

  List all;  // tags and data
};

std::string words(std::initializer_list<uint16_t>);  // two bytes each
