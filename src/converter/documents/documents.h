// Converts documents of other CAD systems in a server's workspace. A request may ask for such a
// document to be made from a model, or for a model to be made from such a document (see
// dvconInputTypeGet and dvconOutputTypeGet). Results are stored in the workspace and checked in,
// and the server is told about each step.
//
//   request.cpp   decides for the job loop what a request needs
//   publish.cpp   makes a document from a model
//   import.cpp    makes a model from a document, and empty documents as placeholders
//   server.h      shared by these files: messages to the server, check-in
#pragma once

struct dtarnFile;

enum class dtarnDocumentResult {
  kGoOn,    // the job goes on; also returned if the request doesn't concern documents
  kDone,    // there is nothing left to convert
  kFailed,  // an error has been reported
};

// Converts the documents for which a request asks. Returns kGoOn if the caller must still convert
// the model to viewable files, as for any other request. Returns kDone if nothing is left to
// convert, and kFailed after it has reported an error.
dtarnDocumentResult dtarnDocumentConvert(dtarnFile* job);

// Loads the job's model from a document of another CAD system, or makes an empty document as a
// placeholder. Called while the job loads its model. Returns whether the job goes on, is complete
// or has failed.
dtarnDocumentResult dtarnDocumentImport(dtarnFile* job);

// A request can ask for a document of another CAD system instead of viewable files. Must be called
// when the host couldn't load the job's model; `status` is the result of the host's function. If
// the request concerns such a document, tells the server from which the jobs come about the
// failure, and returns true. Returns false for all other requests.
bool dtarnDocumentWasLost(const dtarnFile* job, int status);
