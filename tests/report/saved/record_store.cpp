/*
 * Tests the object that holds one record and hands out its field values, whether read from the
 * record bytes, fetched as a memo or computed by the data source. Values are kept once obtained,
 * so the tests turn on when they are dropped: at a new record, at the start of a group or on
 * request. The source in the fixture numbers its computations, which makes a reused value
 * distinguishable from a new one. Further cases cover text limits and the record's tie to its
 * source.
 */
#include <doctest/doctest.h>

#include "platform/base/block.h"
#include "saved_report.h"

using namespace vr;
using namespace vr::sample;
using Origin = ValueDescription::Origin;

namespace {

struct Fields : Report {
  struct Describing : Source {
    using Source::Source;
    std::map<const RDFieldDefinition*, ValueDescription> descriptions;
    double computed = 0;

    ErrorCode DescribeValue(const RDFieldDefinition& field, ValueDescription& description) override {
      description = descriptions.at(&field);
      return 0;
    }
    ErrorCode ComputeValue(RDFieldDefinition& field, DSRecordStore&, Ref<DSDataValue>& value) override {
      value = makeRef<DSCachedDataValue>(&field, ValueBytes::Of(++computed));
      return 0;
    }
  } describing{*view, DSDataSourceParameters(&document())};

  // A list keeps its elements in place as it grows; the map's keys and the references below rely
  // on that. Descriptions and list must both come before the fields that described() fills in.
  std::list<RDFieldDefinition> all;
  RDFieldDefinition &name = described({Origin::Record, 0, kName}),
                    &amount = described({Origin::Record, 1, kAmount}), &memo = described({Origin::Memo, 2}),
                    &perRecord = described({Origin::Computed, 3}),
                    &outer = described({Origin::Computed, 4, {}, 0, 1}),
                    &inner = described({Origin::Computed, 5, {}, 0, 2});
  DSRecordStore record{&describing};

  RDFieldDefinition& described(const ValueDescription& description) {
    describing.descriptions[&all.emplace_back()] = description;
    return all.back();
  }
};

const void* bytesOf(DSRecordStore& record, RDFieldDefinition& field) {
  Ref<DSDataValue> value;
  const void* bytes = nullptr;
  must(record.GetValue(field, value));
  if (value) must(value->GetValuePtr(bytes));
  return bytes;  // the record keeps the value
}
// The value must not be null, since its bytes are read directly.
double numberOf(DSRecordStore& record, RDFieldDefinition& field) {
  return valueAs<double>(bytesOf(record, field));
}

}  // namespace

TEST_CASE("A record object gives the values of its record") {
  Fields f;
  fill(f.record, 33, kFull);
  CHECK(valueText(bytesOf(f.record, f.name)) == nameOf(33));
  CHECK(valueText(bytesOf(f.record, f.memo)) == memoOf(33));
  // 33 is a multiple of 11, and such records have no amount.
  CHECK_FALSE(bytesOf(f.record, f.amount));

  const_cast<DBReportOptions&>(f.definition().GetDatabaseOptions()).convertNullFieldToDefault = true;
  // Drops the null already handed out, so that the option takes effect. The default is written
  // into the record itself, which then counts as present.
  f.record.BeginRecord();
  CHECK(numberOf(f.record, f.amount) == 0);
  CHECK(kAmount.isPresent(f.record.record.data()));
}

TEST_CASE("A text stays within its place") {
  Fields f;
  fill(f.record, 1, kPlain);
  const double amount = numberOf(f.record, f.amount);
  const std::string start(29, 'a');
  // The place takes 30 bytes of text. After 29 letters one byte is left, but ä needs two in UTF-8,
  // so it is dropped whole instead of being split.
  REQUIRE(f.record.SetFieldText(f.name, (start + "äöü").c_str()) == 0);
  CHECK(valueText(bytesOf(f.record, f.name)) == start);
  CHECK(numberOf(f.record, f.amount) == amount);
  REQUIRE(f.record.SetFieldText(f.name, nullptr) == 0);
  CHECK_FALSE(bytesOf(f.record, f.name));

  std::ranges::fill(f.record.record, std::byte{0x7F});  // as from a damaged file
  f.record.BeginRecord();
  // No closing 0 is left in the record, so the reading must stop at the field's own end.
  CHECK(valueText(bytesOf(f.record, f.name)).size() == 30);
}

TEST_CASE("The values of a group are computed once, and go on to its next records") {
  Fields f;
  auto values = [&](DSRecordStore& record) {
    return std::vector{numberOf(record, f.outer), numberOf(record, f.inner), numberOf(record, f.perRecord)};
  };
  CHECK(values(f.record) == std::vector<double>{1, 2, 3});
  CHECK(values(f.record) == std::vector<double>{1, 2, 3});
  f.record.BeginRecord();
  // A new record renews the value without a group level, and the two group values stay.
  CHECK(values(f.record) == std::vector<double>{1, 2, 4});

  DSRecordStore next(&f.describing);
  next.startsGroup = true;
  next.SetStartLevel(2);
  next.LoadFrom(f.record);
  // Level 2 starts anew, so the value of level 1 is taken over as 1 while inner is computed again
  // as 5. Starting at level 1 then renews both, but not the value of the record.
  CHECK(values(next) == std::vector<double>{1, 5, 6});
  next.SetStartLevel(1);
  CHECK(values(next) == std::vector<double>{7, 8, 6});
  next.ClearValues();
  CHECK(values(next) == std::vector<double>{9, 10, 11});
}

TEST_CASE("A record object holds a use of its data source only when it is asked to") {
  Fields f;
  f.source.keep = 1;
  auto record = makeRef<DSRecordStore>(&f.source, true);
  CHECK(f.source.GetUseCount() == 1);
  record->AttachDataSource(&f.describing, false);
  CHECK(f.source.GetUseCount() + f.describing.GetUseCount() == 0);

  auto brief = std::make_unique<Source>(*f.view, DSDataSourceParameters(&f.document()));
  record->AttachDataSource(brief.get(), true);
  // The source goes away while the record is still attached to it; asking for a value must then
  // give an error and not reach the dead object.
  brief = nullptr;
  Ref<DSDataValue> value;
  CHECK(record->GetValue(f.name, value) == error::notSupported);
}

TEST_CASE("A totaller's record asks its provider") {
  Fields f;
  DSTotallerRecord record;
  Ref<DSDataValue> value;
  CHECK(record.GetValue(f.name, value) == error::notImplemented);
  fill(f.record, 2, kPlain);
  // The totaller's record has no values of its own here, so the request fails until this function
  // is set and passes it on to another record.
  record.otherValues = [&](auto& field, auto& found) {
    return f.record.GetValue(field, found);
  };
  CHECK(valueText(bytesOf(record, f.name)) == nameOf(2));
}
