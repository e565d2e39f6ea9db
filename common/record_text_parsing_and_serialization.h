// Everything that is needed to read and write record text, the form in which the content of a record is
// stored: conversion to and from tokens, and an iterator over the stored codes.
#pragma once

#include "common/record_text_iterator.h"
#include "common/record_text_parser.h"
#include "common/record_text_serializer.h"
