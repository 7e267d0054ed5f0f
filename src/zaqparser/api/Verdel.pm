package Verdel;

# Validates texts that Lintow holds, with the rules of ZAQ::Validate. What was found valid is not asked again until it
# changes.
#
#     my $problems = Verdel::validateObject($text, "/");
#     print $problems if defined $problems;

use strict;
use warnings;
use XSLoader;

our $VERSION = '@PROJECT_VERSION@';
XSLoader::load('Verdel', $VERSION);

1;
