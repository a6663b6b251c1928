// An FTP client: one connection to one server. Only programs outside the repository use this
// header.
//
//   ftpConnection ftp;
//   if (ftp.Open("server", 21, limit) == ftpOk &&
//       ftp.Login("me", "secret", nullptr, limit) == ftpOk &&
//       ftp.Retrieve("file", limit) == ftpOk) {
//     while ((result = ftp.Read(piece, sizeof(piece), &count, limit)) == ftpOk) ...
//     // the last piece comes with ftpEndOfData
//     ftp.EndTransfer(limit, &reply);  // reply.Class() is 2 if the file is complete
//   }
//
// Each operation ends within its time-out, except that looking up the server's name may take
// longer. `reply` may be null; otherwise it becomes the server's last reply, or an empty one if
// none came. Arguments that contain line ends are refused with ftpFailed, because the server would
// take the second line for another command.
//
// A reply that arrives after its command has timed out is never taken for the reply to a later
// command.
//
// Files are transferred unchanged unless SetImageType(false) selects text mode. Data connections
// always go to the host of the control connection, whatever address the server names.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "toolkit/containers/xarray.h"
#include "toolkit/network/socket.h"

enum ftpResult : int32_t {
  ftpNotConnected = 0,
  ftpNoTransfer = 1,
  ftpFailed = 2,
  ftpTimeout = 3,
  ftpEndOfData = 4,
  ftpOk = 5,
  ftpRefused = 6,     // the server refused the command
  ftpUnexpected = 7,  // the server's reply doesn't fit the command
};

struct ftpCommand {
  const char* word;
  btkString argument;
  bool isUrgent = false;
};

struct ftpReply {
  int32_t code = 0;  // 0 if the reply had no code
  btkXArray<btkString> lines;

  // Returns the first digit of the reply's code. It means: 1 another reply will follow, 2 done, 3
  // the server needs a further command, 4 and 5 refused.
  int32_t Class() const { return code / 100; }
};

// The time limit of an operation, for all its steps together.
struct ftpBudget : btkDeadline {
  ftpBudget(const btkTimeVal& timeOut) : btkDeadline(timeOut) {}
};

// An entry of a folder listing. The server chooses the names, so check them before you use them in
// paths.
struct ftpDirEntry {
  char type = 0;  // 'd' folder, '-' file, 'l' link
  btkString name;
  btkString linkTarget;
  int32_t permissions = 0;      // permissions of the owner: 4 read, 2 write, 1 execute
  int32_t permissionsMask = 0;  // the bits that the listing contains
  int64_t size = 0;
  btkTime time = {0};  // -1 if the date couldn't be read
};

extern const char* ftpAnonymousPassword;  // an e-mail address, as is customary

class ftpConnection {
 public:
  enum ServerKind { ANY_SERVER = 0, MICROSOFT = 1, GUILD = 2 };

  ftpConnection() = default;
  virtual ~ftpConnection() { Close(); }
  ftpConnection(const ftpConnection&) = delete;

  ftpResult Open(const char* host, int32_t port, const ftpBudget& budget,
                 ftpReply* reply = nullptr);
  void Close();  // also forgets the server, the user and the folder
  ftpResult Login(const char* user, const char* password, const char* account,
                  const ftpBudget& budget, ftpReply* reply = nullptr);
  // Logs in with the user and password that GetLoginInfo returns. Derived classes can override that
  // function.
  ftpResult Login(const ftpBudget& budget, ftpReply* reply = nullptr);
  virtual bool GetLoginInfo(btkString* user, btkString* password, btkString* account);
  // Connects to the same server again, with the same user and folder. If `onlyIfClosed` is set, a
  // working connection is kept.
  ftpResult Reconnect(bool onlyIfClosed, const ftpBudget& budget, ftpReply* reply = nullptr);

  // Returns true if the server has sent a reply that belongs to no command, for example because it
  // is going to close the connection. The next command returns that reply, and ftpFailed.
  bool HasPendingReply();
  // Drops replies that belong to no command. Returns false if the server has closed the connection.
  bool CheckConnection();

  const btkString& CurrentDir() const { return currentDir_; }
  const btkString& HomeDir() const { return homeDir_; }
  ServerKind Server() const { return serverKind_; }
  bool CanRestart() const { return canRestart_; }

  ftpResult ChangeDir(const char* path, const ftpBudget& budget, ftpReply* reply = nullptr);
  ftpResult ChangeDirUp(const ftpBudget& budget, ftpReply* reply = nullptr);
  ftpResult PrintDir(btkString* path, const ftpBudget& budget, ftpReply* reply = nullptr);
  ftpResult MakeDir(const char* path, const ftpBudget& budget, ftpReply* reply = nullptr);
  ftpResult RemoveDir(const char* path, const ftpBudget& budget, ftpReply* reply = nullptr);
  ftpResult Delete(const char* path, const ftpBudget& budget, ftpReply* reply = nullptr);
  ftpResult Rename(const char* from, const char* to, const ftpBudget& budget,
                   ftpReply* reply = nullptr);
  ftpResult Noop(const ftpBudget& budget, ftpReply* reply = nullptr);
  ftpResult Quit(const ftpBudget& budget, ftpReply* reply = nullptr);  // doesn't close

  // The following functions send any command. SendCommand returns ftpOk for every reply, Execute
  // only if the reply says that the command was carried out (its code begins with 2).
  ftpResult SendCommand(const ftpCommand& command, const ftpBudget& budget,
                        ftpReply* reply = nullptr);
  ftpResult Execute(const ftpCommand& command, const ftpBudget& budget, ftpReply* reply = nullptr);
  bool WaitReply(const ftpBudget& budget, ftpReply* reply = nullptr);

  // Parses the first reply in `bytes` and returns its length, or 0 if the reply isn't complete yet.
  // `isEnd` says that no more bytes will come.
  static size_t ReadReply(std::string_view bytes, bool isEnd, ftpReply* reply);

  // ---- Transfers, one at a time (ftp_transfer.cpp). An offset of -1 starts at the beginning

  // Sets whether files are transferred unchanged (true) or as text. Close and Login reset it to
  // true.
  ftpResult SetImageType(bool isImage);
  ftpResult Retrieve(const char* path, const ftpBudget& budget, ftpReply* reply = nullptr) {
    return Retrieve(path, -1, budget, reply);
  }
  ftpResult Retrieve(const char* path, int64_t offset, const ftpBudget& budget,
                     ftpReply* reply = nullptr);
  ftpResult Store(const char* path, const ftpBudget& budget, ftpReply* reply = nullptr) {
    return Store(path, -1, budget, reply);
  }
  ftpResult Store(const char* path, int64_t offset, const ftpBudget& budget,
                  ftpReply* reply = nullptr);
  ftpResult Append(const char* path, const ftpBudget& budget, ftpReply* reply = nullptr) {
    return Append(path, -1, budget, reply);
  }
  ftpResult Append(const char* path, int64_t offset, const ftpBudget& budget,
                   ftpReply* reply = nullptr);
  ftpResult StoreUnique(const char* name, btkString* uniqueName, const ftpBudget& budget,
                        ftpReply* reply = nullptr);
  ftpResult OpenTransfer(const ftpCommand& command, int64_t offset, const ftpBudget& budget,
                         ftpReply* reply = nullptr);

  // Read and Write transfer a piece of the file. `count` becomes the number of bytes, also after
  // ftpEndOfData and ftpTimeout, so after a time-out the caller can continue from there. ftpFailed
  // means that the connection broke, so the file is incomplete.
  ftpResult Read(void* buffer, int32_t size, int32_t* count, const ftpBudget& budget);
  ftpResult Write(const void* buffer, int32_t size, int32_t* count, const ftpBudget& budget);
  ftpResult EndTransfer(const ftpBudget& budget, ftpReply* reply = nullptr);
  ftpResult Abort(const ftpBudget& budget, ftpReply* reply = nullptr);

  ftpResult Passive(btkNetAddress* address, const ftpBudget& budget, ftpReply* reply = nullptr);
  ftpResult Port(const btkNetAddress& address, const ftpBudget& budget, ftpReply* reply = nullptr);

  // ---- Listings (ftp_listing.cpp), without "." and ".."

  // Fills `entries` with the folder's entries. Lines that can't be parsed are left out.
  ftpResult List(const char* path, btkXArray<ftpDirEntry>* entries, const ftpBudget& budget,
                 ftpReply* reply = nullptr);
  ftpResult ListNames(const char* path, btkXArray<btkString>* lines, const ftpBudget& budget,
                      ftpReply* reply = nullptr);
  ftpResult ParseListLine(std::string_view line, ftpDirEntry* entry);

  // Prints the commands and replies of all connections to standard error, without passwords.
  static void SetTrace(bool on);
  static bool GetTrace();

 private:
  enum class Input { Idle, Waiting, Closed };
  enum class ListingStyle { Unknown, Unix, DOS };
  enum class Doubt { None, Open, Asked };

  Input checkInput();
  bool receive();
  ftpResult awaitReply(const ftpBudget& budget, ftpReply* reply);
  ftpResult awaitOwnReply(const ftpBudget& budget, ftpReply* reply);
  bool peekReply(const ftpBudget& budget, ftpReply* reply);
  bool endsTransfer(const ftpReply& reply, const ftpBudget& budget);
  bool keepIfClosing(const ftpReply& reply, const ftpBudget& budget);
  ftpResult clearDoubt(const ftpBudget& budget);
  bool WriteCommand(const ftpCommand& command, const ftpBudget& budget);

  ftpResult connect(const ftpBudget& budget, ftpReply* reply);
  ftpResult SendCredentials(const ftpBudget& budget, ftpReply* reply);
  ftpResult enterDir(const ftpCommand& command, const ftpBudget& budget, ftpReply* reply);

  ftpResult connectData(int port, const ftpBudget& budget, ftpReply* reply);
  ftpResult readPiece(char* bytes, int32_t size, int32_t* count, const ftpBudget& budget);

  template <class TakeLine>
  ftpResult readListing(const char* path, const TakeLine& takeLine, const ftpBudget& budget,
                        ftpReply* reply);
  ftpResult CheckNoSuchFile(const char* path, std::string_view text, const ftpBudget& budget,
                            ftpReply* reply);

  btkString host_, user_, password_, account_;
  int32_t port_ = -1;  // -1 if not open
  btkString currentDir_, homeDir_;
  bool canRestart_ = false;
  bool isImage_ = true;
  ServerKind serverKind_ = ANY_SERVER;
  ListingStyle listingStyle_ = ListingStyle::Unknown;

  std::unique_ptr<btkStreamSocket> control_, data_;
  std::string input_;  // bytes from the server that haven't been parsed yet
  // How many commands the server hasn't fully answered yet, including the one that began an open
  // transfer.
  int32_t owed_ = 0;
  // The reply that ends the open transfer, if it arrived while another command waited for its own
  // reply.
  std::optional<ftpReply> closing_;

  // After the command ABOR, which ends a transfer, some servers send two replies. This tells
  // whether the second one may still arrive. Open: it may. Asked: a TYPE command was sent, and
  // after the reply to that none can follow.
  Doubt doubt_ = Doubt::None;
};

// Inside the client: prints a line if tracing is on.
void ftpTrace(const char* format, ...);
// Inside the client: returns true if a reply with this code can mean that a file transfer has
// ended.
bool ftpIsClosing(int32_t code);
// Inside the client: returns ftpOk if the first digit of the reply's code is `expectedClass`.
// Otherwise returns ftpRefused for an error, and ftpUnexpected for any other reply.
ftpResult ftpResultOf(const ftpReply& reply, int32_t expectedClass);
