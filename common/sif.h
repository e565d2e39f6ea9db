// Record text, which is the stored form of a record's content: conversion to and from tokens, and an iterator
// over the stored codes.
#pragma once

#include "common/sif_iterator.h"
#include "common/sif_reader.h"
#include "common/sif_writer.h"
