// A report over linked tables, in which many records lack their partner or have two, and what people change
// of it. A table chooses records only while something uses one of its columns.
#pragma once
#include "chance.h"
#include "client/Application.h"
#include "client/Report.h"
#include "support/sample_database.h"

namespace vr {

inline constexpr const char* kLinkedTables = R"(
  CREATE TABLE buys(id int, who int, item int, pieces int);
  INSERT INTO buys VALUES (1, 1, 1, 5), (2, 2, 1, 3), (3, 3, 2, 8), (4, 1, 3, 1), (5, 9, 2, 4), (6, 2, 9, 7),
    (7, NULL, 1, 2), (8, 4, NULL, 6), (9, 3, 3, 9), (10, 4, 2, 2), (11, 9, 9, 1), (12, 2, 2, 5);
  CREATE TABLE people(number int, name varchar(9), town int);
  INSERT INTO people VALUES (1, 'Anna', 10), (2, 'Bo', 20), (3, 'Cleo', 10), (4, NULL, 90), (5, 'Eve', 30);
  CREATE TABLE towns(code int, place varchar(9), size int);
  INSERT INTO towns VALUES (10, 'Oslo', 7), (20, 'Lima', NULL), (40, 'Rome', 3);
  CREATE TABLE items(number int, kind varchar(9), price int);
  INSERT INTO items VALUES (1, 'pen', 2), (2, 'cup', 4), (4, 'hat', 9);
  CREATE TABLE marks(item int, mark int);
  INSERT INTO marks VALUES (1, 6), (1, 6), (2, 5);)";

struct LinkedShop {
  const SampleDatabase& near;
  const SampleDatabase& far;  // where some of the tables lie; perhaps the same
  // Each record comes with all pairs of its partners, or without any. So files and databases join alike.
  bool joinsAll = false;
};

client::Report linkedReport(const client::Application&, const LinkedShop&, uint32_t seed);

// One change that follows from the seed, and its name.
std::string changeLinked(const client::Report&, const LinkedShop&, uint32_t seed);

}  // namespace vr
