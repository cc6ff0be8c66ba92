// The part of a driver whose servers are data sources. The user can choose among them.
#pragma once
#include "plugins/database/common/sql/log_on_dialog.h"
#include "plugins/database/common/sql_driver/library.h"

namespace vr::sql {

class DataSourcePart : public DriverPart {
 public:
  // A server type is this, and then the name of the server.
  explicit DataSourcePart(std::string_view typePrefix) : typePrefix_(typePrefix) {}

  // A named server always has a type: whether it exists is for the log-on to say.
  std::vector<std::string> serverTypes(const std::string& server) const override {
    std::vector<std::string> types = server.empty() ? dataSourceNames() : std::vector<std::string>{server};
    for (std::string& name : types) name.insert(0, typePrefix_);
    return types;
  }

  std::shared_ptr<Session> logOn(LogOn& logOn, const std::string& serverType, bool mayPrompt) const override {
    if (!mayPrompt) return std::make_shared<Session>(resolveDataSource(logOn));
    const bool namesServer = serverType.starts_with(typePrefix_);
    return logOnOrAsk(logOn, namesServer ? serverType.substr(typePrefix_.size()) : "");
  }

 private:
  const std::string_view typePrefix_;
};

}  // namespace vr::sql
