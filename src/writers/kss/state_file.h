// Author-state files (.ksa): each holds one document of a component, in XML, beside the structure
// file. The states there list components by their ids, and what they change about each.
#pragma once

struct dvfAssembly;
struct dvfFile;
struct dvfStateItem;

// Writes the document of `item`, which has a file name and belongs to `node`. False after reporting
// why: a document that can't be written leaves no file, and a failed write fails the job.
bool dvfAuthorStateWrite(dvfFile* file, dvfAssembly* node, const dvfStateItem* item);
