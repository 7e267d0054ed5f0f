package Lintow;

# Reads, queries, changes and writes texts of the command language.
#
#     my $text = Lintow::NEW();
#     my $error = $text->loadZAQFile("session.cse");
#     die $error if defined $error;
#     $text->setStringValue("/PLANE:Outflow/Z", "0.5 [m]");
#     $text->getFormattedZAQ("/", 80, \my @lines);
#
# Functions return undef, or the text of what went wrong; wrong arguments die.

use strict;
use warnings;
use XSLoader;

our $VERSION = '@PROJECT_VERSION@';
XSLoader::load('Lintow', $VERSION);

sub CLONE_SKIP { 1 } # texts stay in their thread

1;
