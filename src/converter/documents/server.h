// Internal to this folder: sends messages to the server from which the jobs come, and checks in the
// contents of the workspace, that is, stores them in data management.
#pragma once

#include <cstdint>
#include <string>

struct dtarnFile;

// Prints a text to the log, and sends it to the server from which the jobs come, as the line "$MSG$
// TEXT".
void dtarnServerTell(const std::string& text);

// Returns the name of a type of document that a request can ask for (DVCON_CONTENT_...): "NONE",
// "LUMO", "CATIAV5" or "CGR".
const char* dtarnContentName(int32_t type);

// Marks the whole request as failed and reports `message`. Always returns false.
bool dtarnDocumentFail(const std::string& message = "ZRL Creation Failed\n");

// For tests: a request can ask for one of these failures, so that the program that has sent it can
// be tested. dtarnDocumentTests returns whether the current request asks for this one.
enum dtarnDocumentTest : int32_t {
  DTARN_TEST_LOAD = 2,
  DTARN_TEST_OPTION_OR_TYPE = 3,
  DTARN_TEST_TRANSLATION = 4,
  DTARN_TEST_CHECKIN = 6,
  DTARN_TEST_CRASH = 7,
  DTARN_TEST_DUMMY = 9,
};
bool dtarnDocumentTests(dtarnDocumentTest test);

// Tells the server from which the jobs come why the host couldn't make the last document. Returns
// the host's error code, or 0 if the host doesn't give one.
int32_t dtarnPublishingErrorReport(const dtarnFile* job);

// Stores the contents of the workspace in data management (check-in) and returns true. If that
// fails, undoes the check-out, sends a message to the server from which the jobs come, and returns
// false; the caller must report the error. The message is `conflictText`, with the description of
// the conflict in place of "%s", or `errorText` with the status.
bool dtarnDocumentCheckIn(const char* conflictText, const char* errorText);
