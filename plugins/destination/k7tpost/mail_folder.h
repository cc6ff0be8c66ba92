// A folder on a mail server, which takes messages over IMAP.
#pragma once
#include <string>

namespace vr {

// What a profile says: "imaps://ann@example.com", also with a port. The user may be a mail address itself.
struct MailAccount {
  std::string server;  // "imaps://example.com:993"
  std::string host;    // "example.com"
  std::string user;
};
MailAccount readProfile(const char*);  // Throws ExportFailure, which never quotes the profile.

// Puts the message, a file with network line ends, into the folder under the name that the server has for it.
// Throws ExportFailure when the server has not confirmed that.
//
// All goes encrypted, to a server whose certificate is valid. Only this machine may do without.
void postMessage(const MailAccount&, const std::string& password, const std::string& folder,
                 const std::string& path);

}  // namespace vr
