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

// Converts the documents of a request. After kGoOn the model must still be converted to viewable
// files, like any other.
dtarnDocumentResult dtarnDocumentConvert(dtarnFile* job);

// Called while the job loads its model. Imports the model from its document, or makes an empty
// document as a placeholder.
dtarnDocumentResult dtarnDocumentImport(dtarnFile* job);

// If the request concerns documents, tells the server that its model couldn't be loaded and returns
// true. Returns false for all other requests.
bool dtarnDocumentWasLost(const dtarnFile* job, int status);
