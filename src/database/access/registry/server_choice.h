// Letting the user choose a server, log on to it and choose one of its tables. In the dialogs the user may
// ask to choose among data files instead: `switchWanted` says so afterwards.
#pragma once
#include <optional>

#include "database/access/database_dialogs.h"
#include "database/access/registry/server_log_on.h"

namespace vr {

struct DBServerChoiceOptions {
  std::optional<std::string> wantedServer;  // When a driver offers it, the user is not asked.
  std::vector<std::string> excludedDrivers;
  bool includeOlap = false;
};
// Chooses among the servers that the installed drivers offer. When the first driver asks for the server in
// its own log-on, the answer is that driver without a server. When `switchWanted` is set afterwards, nothing
// has been chosen. Cancelling answers error::userCancelled.
ErrorCode DBLogOnServerChoice(CWnd* owner, const DBServerChoiceOptions&, DBServerChoice& chosen,
                              bool& switchWanted);

// Lets the user log on to a server, in the explorer when there is one, and says when that has succeeded. For
// the server type of the user's options, the log-on starts with the texts that stand there.
ErrorCode DBLogOnInteractive(bool& switchWanted);

// How a session is listed: "user(server)", or with the database when it has no server name.
std::string DBSessionChoiceText(const DBLogOnTexts&);
// Gives the chooser the sessions of the calling thread. Without any, the user logs on first.
ErrorCode DBFillSessionChoices(DBServerTableChooser&, bool& switchWanted);
// Runs the chooser. When the user has just logged on and the server has one table, that is taken at once.
ErrorCode DBChooseServerTable(CWnd* owner, DBServerTableChooser&, bool& switchWanted);

}  // namespace vr
