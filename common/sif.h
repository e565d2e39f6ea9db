// Everything that is needed to read and write record text, the form in which the content of a record is
// stored: conversion to and from tokens, and an iterator over the stored codes.
#pragma once

#include "common/sif_iterator.h"
#include "common/sif_reader.h"
#include "common/sif_writer.h"
