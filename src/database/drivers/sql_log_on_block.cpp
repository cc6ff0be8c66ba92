#include "database/drivers/sql_log_on_block.h"

#include "framework/options/options_store.h"

namespace vr {

void PhysSQLDriver::ApplyDatabaseOptions(SQLServerLogOnBlock& logOn) const {
  const DatabaseOptionsGroup& user = GetDatabaseOptions();
  // Drivers count the first two conversions the other way round.
  const auto conversion = uint16_t(user.ConvertDateTimeOption);
  logOn.openOptions->convertDateTime = conversion < 2 ? uint16_t(1 - conversion) : conversion;
  logOn.openOptions->recordsThreshold = uint16_t(user.NRecordsThreshold);
}

PhysSQLDriver::LentLogOn::LentLogOn(const PhysSQLDriver& driver, SQLServerLogOnBlock& block)
    : block_(block), outerOptions_(std::exchange(block.openOptions, &options_)) {
  driver.ApplyDatabaseOptions(block);
  if (driver.GetVersion().reaches(3)) return;
  old_.emplace();
  putDriverText(old_->server, sizeof old_->server, bufferText(block.server));
  putDriverText(old_->database, sizeof old_->database, bufferText(block.database));
  putDriverText(old_->user, sizeof old_->user, bufferText(block.user));
  oldAsLent_ = old_;
}

PhysSQLDriver::LentLogOn::~LentLogOn() {
  block_.openOptions = outerOptions_;
  // A driver may have filled a text up to its last byte, without a zero.
  for (char* text : {block_.serverType, block_.server, block_.database, block_.user})
    text[kSQLLogOnTextSize - 1] = 0;
  if (!old_) return;

  // A text that the driver has left alone keeps the end for which the old layout had no room.
  auto takeBack = [](char* to, std::string_view now, std::string_view lent) {
    if (now != lent) putDriverText(to, kSQLLogOnTextSize, now);
  };
  takeBack(block_.server, bufferText(old_->server), bufferText(oldAsLent_->server));
  takeBack(block_.database, bufferText(old_->database), bufferText(oldAsLent_->database));
  takeBack(block_.user, bufferText(old_->user), bufferText(oldAsLent_->user));
  // The old layout has no place for these two.
  block_.serverIsDictionary = 0;
  block_.databaseIsFile = 0;
}

}  // namespace vr
