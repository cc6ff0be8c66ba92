#include "plugins/destination/k7tpost/mail_folder.h"

#include <arpa/inet.h>
#include <curl/curl.h>
#include <unicode/ucnv.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <memory>
#include <system_error>

#include "platform/base/text.h"
#include "plugins/destination/common/destination_library.h"
#include "plugins/destination/common/message/message.h"

namespace vr {
namespace {

constexpr uint32_t kWrongProfile = 50530, kLogOnRefused = 50531, kFolderRefused = 50532,
                   kConnectionFailed = 50533;  // texts
constexpr long kConnectSeconds = 30, kSilentSeconds = 120;

bool hasControls(std::string_view text) {
  return std::ranges::any_of(text, isControl);
}

// Only names count that no name server is asked for.
bool isThisMachine(const std::string& host) {
  in_addr address;
  return host == "localhost" || host == "[::1]" ||
         (inet_pton(AF_INET, host.c_str(), &address) == 1 && ntohl(address.s_addr) >> 24 == 127);
}

// Mail servers have a code of their own for names that are not ASCII. It also holds what would end a command.
std::string nameOnServer(const std::string& folder) {
  std::string name(8 * folder.size() + 8, '\0');  // No byte becomes more than 5.
  UErrorCode status = U_ZERO_ERROR;
  const int32_t length = ucnv_convert("IMAP-mailbox-name", "UTF-8", name.data(), int32_t(name.size()),
                                      folder.data(), int32_t(folder.size()), &status);
  if (U_FAILURE(status)) throw ExportFailure(u_errorName(status));
  name.resize(size_t(length));
  return name;
}

class Posting {
 public:
  Posting() : curl_(curl_easy_init(), curl_easy_cleanup) {
    if (!curl_) throw std::bad_alloc();
    set(CURLOPT_ERRORBUFFER, problem_);
    set(CURLOPT_HEADERFUNCTION, &Posting::hear);
    set(CURLOPT_HEADERDATA, this);
  }
  template <class Value>
  void set(CURLoption option, Value value) {
    if (const CURLcode code = curl_easy_setopt(curl_.get(), option, value))
      throw ExportFailure(curl_easy_strerror(code));
  }
  std::string escaped(const std::string& text) const {
    const std::unique_ptr<char, decltype(&curl_free)> result(
        curl_easy_escape(curl_.get(), text.data(), int(text.size())), curl_free);
    if (!result) throw std::bad_alloc();
    return result.get();
  }
  CURLcode run() { return curl_easy_perform(curl_.get()); }

  const std::string& refusal() const { return refusal_; }  // in the server's words
  std::string problem(CURLcode code) const { return *problem_ ? problem_ : curl_easy_strerror(code); }

 private:
  // "A003 NO [TRYCREATE] There is no such folder."
  static size_t hear(const char* bytes, size_t, size_t count, void* posting) {
    std::string_view line(bytes, count);
    line = line.substr(0, line.find_first_of("\r\n"));
    line.remove_prefix(line.find(' ') + 1);
    if (!dropBeginning(line, "NO ") && !dropBeginning(line, "BAD ")) return count;
    if (line.starts_with('[')) line.remove_prefix(line.find(']') + 1);
    if (line.starts_with(' ')) line.remove_prefix(1);
    static_cast<Posting*>(posting)->refusal_ = repairText(line);
    return count;
  }

  const std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> curl_;
  char problem_[CURL_ERROR_SIZE] = "";
  std::string refusal_;
};

}  // namespace

MailAccount readProfile(const char* profile) {
  const std::string_view text = profile ? profile : "";
  const size_t user = text.starts_with("imaps://") ? 8 : text.starts_with("imap://") ? 7 : text.npos;
  const size_t place = text.rfind('@') + 1;  // A user can have this character too.
  const auto refuseUnless = [](bool isRight) {
    if (!isRight) throw ExportFailure(kWrongProfile, {});
  };
  refuseUnless(user != text.npos && place > user + 1 && place < text.size());
  const std::string_view name = text.substr(user, place - 1 - user), server = text.substr(place);
  // A colon would begin a password, which has a place of its own.
  refuseUnless(name.find_first_of(":/") == name.npos && server.find_first_of("/?#\\ ") == server.npos &&
               !hasControls(text));
  const size_t hostEnd = server.starts_with('[') ? server.find(']') + 1 : server.find(':');
  return {.server = std::string(text.substr(0, user)) + std::string(server),
          .host = std::string(server.substr(0, hostEnd)),
          .user = std::string(name)};
}

void postMessage(const MailAccount& account, const std::string& password, const std::string& folder,
                 const std::string& path) {
  [[maybe_unused]] static const CURLcode started = curl_global_init(CURL_GLOBAL_DEFAULT);
  // A line break would end the command that has the password.
  if (hasControls(password)) throw ExportFailure(error::invalidExportOptions.value, {});
  const std::unique_ptr<FILE, decltype(&fclose)> message(fopen(path.c_str(), "rbe"), fclose);
  if (!message) throw ExportFailure(std::generic_category().message(errno));

  Posting posting;
  posting.set(CURLOPT_URL, (account.server + "/" + posting.escaped(nameOnServer(folder))).c_str());
  posting.set(CURLOPT_USERNAME, account.user.c_str());
  posting.set(CURLOPT_PASSWORD, password.c_str());
  if (isThisMachine(account.host))
    posting.set(CURLOPT_PROXY, "");  // which may be another machine
  else
    posting.set(CURLOPT_USE_SSL, long(CURLUSESSL_ALL));
  // To upload to a folder is to add a message to it.
  posting.set(CURLOPT_UPLOAD, 1L);
  posting.set(CURLOPT_READDATA, message.get());
  posting.set(CURLOPT_INFILESIZE_LARGE, curl_off_t(std::filesystem::file_size(path)));
  // The signals of the process belong to the host.
  posting.set(CURLOPT_NOSIGNAL, 1L);
  posting.set(CURLOPT_CONNECTTIMEOUT, kConnectSeconds);
  posting.set(CURLOPT_LOW_SPEED_LIMIT, 1L);
  posting.set(CURLOPT_LOW_SPEED_TIME, kSilentSeconds);

  switch (const CURLcode code = posting.run()) {
    case CURLE_OK: return;
    case CURLE_LOGIN_DENIED: throw ExportFailure(kLogOnRefused, {posting.refusal()});
    case CURLE_UPLOAD_FAILED: throw ExportFailure(kFolderRefused, {folder, posting.refusal()});
    default: throw ExportFailure(kConnectionFailed, {posting.problem(code)});
  }
}

}  // namespace vr
