// An FTP client: one connection to one server.
//
//   ftpConnection ftp;
//   if (ftp.Open("server", 21, limit) == ftpOk && ftp.Login("me", "secret", nullptr, limit) == ftpOk &&
//       ftp.Retrieve("file", limit) == ftpOk) {
//     while ((result = ftp.Read(piece, sizeof(piece), &count, limit)) == ftpOk) ...   // the last piece: ftpEndOfData
//     ftp.EndTransfer(limit, &reply);                                                 // class 2: it is whole
//   }
//
// Each operation ends within its time-out, the look-up of a name not counted. `reply` may be null; else it becomes the
// last answer of the server, or an empty one when none came. Texts with line ends are refused (ftpFailed): they would
// send commands of their own.
//
// A reply that comes too late for its own command is never taken for that to a later one.
//
// Files travel as they are unless SetImageType(false) asks for texts. Data comes from the host that the connection goes
// to, whatever addresses the server names.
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
  ftpRefused = 6,     // by the server
  ftpUnexpected = 7,  // an answer that doesn't fit the question
};

struct ftpCommand {
  const char* word;
  btkString argument;
  bool isUrgent = false;
};

struct ftpReply {
  int32_t code = 0;  // 0: it had none
  btkXArray<btkString> lines;

  // 1 more will come, 2 done, 3 more is needed, 4 and 5 refused.
  int32_t Class() const { return code / 100; }
};

// What an operation may take, for all its steps together.
struct ftpBudget : btkDeadline {
  ftpBudget(const btkTimeVal& timeOut) : btkDeadline(timeOut) {}
};

// A line of a listing. Names are what the server says: look at them before you make paths of them.
struct ftpDirEntry {
  char type = 0;  // 'd' folder, '-' file, 'l' link
  btkString name;
  btkString linkTarget;
  int32_t permissions = 0;      // the owner's: 4 read, 2 write, 1 execute
  int32_t permissionsMask = 0;  // those that the listing tells
  int64_t size = 0;
  btkTime time = {0};  // -1: none that could be read
};

extern const char* ftpAnonymousPassword;  // like a mail address

class ftpConnection {
 public:
  enum ServerKind { ANY_SERVER = 0, MICROSOFT = 1, GUILD = 2 };

  ftpConnection() = default;
  virtual ~ftpConnection() { Close(); }
  ftpConnection(const ftpConnection&) = delete;

  ftpResult Open(const char* host, int32_t port, const ftpBudget& budget,
                 ftpReply* reply = nullptr);
  void Close();  // and forgets where it was and who
  ftpResult Login(const char* user, const char* password, const char* account,
                  const ftpBudget& budget, ftpReply* reply = nullptr);
  ftpResult Login(const ftpBudget& budget, ftpReply* reply = nullptr);  // as GetLoginInfo says
  virtual bool GetLoginInfo(btkString* user, btkString* password, btkString* account);
  // To the same server, folder and account. With `onlyIfClosed`, a connection that lives stays.
  ftpResult Reconnect(bool onlyIfClosed, const ftpBudget& budget, ftpReply* reply = nullptr);

  bool HasPendingReply();  // that nobody asked for; the next command gets it, and ftpFailed
  bool CheckConnection();  // drops such replies; false when the server has closed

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
  ftpResult Quit(const ftpBudget& budget, ftpReply* reply = nullptr);  // Close is still to come

  // Any command. SendCommand is ftpOk for every answer, Execute for those of class 2.
  ftpResult SendCommand(const ftpCommand& command, const ftpBudget& budget,
                        ftpReply* reply = nullptr);
  ftpResult Execute(const ftpCommand& command, const ftpBudget& budget, ftpReply* reply = nullptr);
  bool WaitReply(const ftpBudget& budget, ftpReply* reply = nullptr);

  // The whole reply that the bytes begin with: answers its length, or 0 when more is to come.
  static size_t ReadReply(std::string_view bytes, bool isEnd, ftpReply* reply);

  // ---- Transfers, one at a time (ftp_transfer.cpp). An offset of -1 is the start

  ftpResult SetImageType(bool isImage);  // until Close or Login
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

  // `count` is right after ftpEndOfData and ftpTimeout, too: go on from there. ftpFailed: the connection broke, so the
  // file isn't whole.
  ftpResult Read(void* buffer, int32_t size, int32_t* count, const ftpBudget& budget);
  ftpResult Write(const void* buffer, int32_t size, int32_t* count, const ftpBudget& budget);
  ftpResult EndTransfer(const ftpBudget& budget, ftpReply* reply = nullptr);
  ftpResult Abort(const ftpBudget& budget, ftpReply* reply = nullptr);

  ftpResult Passive(btkNetAddress* address, const ftpBudget& budget, ftpReply* reply = nullptr);
  ftpResult Port(const btkNetAddress& address, const ftpBudget& budget, ftpReply* reply = nullptr);

  // ---- Listings (ftp_listing.cpp), without "." and ".."

  // What can't be read is left out.
  ftpResult List(const char* path, btkXArray<ftpDirEntry>* entries, const ftpBudget& budget,
                 ftpReply* reply = nullptr);
  ftpResult ListNames(const char* path, btkXArray<btkString>* lines, const ftpBudget& budget,
                      ftpReply* reply = nullptr);
  ftpResult ParseListLine(std::string_view line, ftpDirEntry* entry);

  // Of all connections: what is said goes to standard error, without passwords.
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
  int32_t port_ = -1;  // not open
  btkString currentDir_, homeDir_;
  bool canRestart_ = false;
  bool isImage_ = true;
  ServerKind serverKind_ = ANY_SERVER;
  ListingStyle listingStyle_ = ListingStyle::Unknown;

  std::unique_ptr<btkStreamSocket> control_, data_;
  std::string input_;  // came from the server, and wasn't read yet
  int32_t owed_ =
      0;  // commands whose last reply wasn't read yet, that of an open transfer included
  std::optional<ftpReply>
      closing_;  // the last reply to the open transfer, when another command has met it

  // Open: the server may still send a second reply to ABOR, or not. Asked: a TYPE is on its way, and its reply is the
  // last one that is owed.
  Doubt doubt_ = Doubt::None;
};

// Inside the client: a line of the trace, when it is on.
void ftpTrace(const char* format, ...);
// Inside the client: whether a server ends a transfer with this code.
bool ftpIsClosing(int32_t code);
// Inside the client: ftpOk for the class that is expected.
ftpResult ftpResultOf(const ftpReply& reply, int32_t expectedClass);
