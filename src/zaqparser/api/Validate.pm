package ZAQ::Validate;

# Checks objects and parameters against the definitions of the object types (data/types). Verdel calls it: methods
# return undef, or what is wrong, and mark what is right as valid.

use strict;
use warnings;
use File::Basename qw(dirname);
use File::Spec;
use XSLoader;

our $VERSION = '@PROJECT_VERSION@';
XSLoader::load('ZAQ::Validate', $VERSION);

# The folder "types" of the installation: of YOL_GLOBAL_DATA_DIR, or of "share/lumora" or "data" above this module.
sub typesFolder {
    return "$ENV{YOL_GLOBAL_DATA_DIR}/types" if $ENV{YOL_GLOBAL_DATA_DIR};
    my $folder = dirname(File::Spec->rel2abs(__FILE__));
    for (; $folder ne dirname($folder); $folder = dirname($folder)) {
        -d and return $_ for "$folder/share/lumora/types", "$folder/data/types";
    }
    die "The definitions of the object types are missing.\n";
}

sub new {
    my ($class, $text) = @_;
    my $error = loadTypes(typesFolder());
    die "$error\n" if defined $error;
    return bless {text => $text, units => 1, bounds => 1}, $class;
}

# Numbers with units that don't exist or don't fit, and values that are none of those that the type names or out of its
# range, are reported unless switched off.
sub setUnitsChecking { $_[0]->switchCheck(units => $_[1]) }
sub setBoundsChecking { $_[0]->switchCheck(bounds => $_[1]) }

sub validateObject {
    my ($self, $path) = @_;
    my $text = $self->{text};
    my $type = typeOf($self->fullPath($path));
    $text->getChildParamList($path, \my @names);
    my @problems;
    if ($type ne '' and !isType($type)) {
        push @problems, $self->fullPath($path) . ": '$type' is no object type.";
    } else {
        push @problems, grep { defined } map { $self->validateParam($path eq '/' ? "/$_" : "$path/$_") } @names;
    }
    return join "\n", @problems if @problems;
    $text->setValid($path, 1);
    return undef;
}

sub validateParam {
    my ($self, $path) = @_;
    my $text = $self->{text};
    my $full = $self->fullPath($path);
    return "$path: there is no such parameter." if !defined $full or $text->isObject($full) != 0;
    my $type = typeOf($full =~ s{/[^/]*$}{}r);
    my ($name) = $full =~ m{([^/]*)$};
    $text->getStringValue($full, \my $value);
    # Outside all objects nothing is defined.
    my $problem = $type eq '' ? undef : problemOf($type, $name, $value, $self->{units}, $self->{bounds});
    return "$full: $problem" if defined $problem;
    $text->setValid($full, $_) for 1, 2;
    return undef;
}

sub switchCheck {
    my ($self, $check, $value) = @_;
    $value = $value ? 1 : 0;
    $self->forgetResults('/') if $self->{$check} != $value;
    $self->{$check} = $value;
    return undef;
}

sub forgetResults {
    my ($self, $path) = @_;
    my $text = $self->{text};
    my $inner = $path eq '/' ? '' : $path;
    $text->getChildParamList($path, \my @parameters);
    $text->getChildObjectList($path, \my @objects);
    $text->setValid("$inner/$_", 0) for @parameters;
    $self->forgetResults("$inner/$_") for @objects;
    $text->setValid($path, 0);
}

sub fullPath {
    my ($self, $path) = @_;
    my $text = $self->{text};
    return undef if defined $text->pushPath($path);
    my $full = $text->getCurrentPath;
    $text->popPath;
    return $full;
}

# Of the object at a full path; empty for the root.
sub typeOf { return $_[0] =~ m{([^/:]*)(?::[^/]*)?$} ? $1 : '' }

1;
